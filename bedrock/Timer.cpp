#include "bedrock/Timer.h"

#include "platform/services/Time.h"

float R_Timer::getAge() const {
    return m_paused ? m_pausedAge : static_cast<float>((platform::nanoseconds() - m_start) * 1e-9);
}

void R_Timer::setAge(float age) {
    m_start = platform::nanoseconds() - static_cast<std::int64_t>(age * 1e9);
    m_pausedAge = age;
    m_current = m_previous = 0;
}

float R_Timer::sample() {
    m_previous = m_current;
    m_current = getAge();
    return getDelta();
}

void R_Timer::reset() {
    m_paused = false;
    setAge(0);
}

void R_Timer::pause() {
    if (m_paused) return;
    m_pausedAge = m_current = m_previous = getAge();
    m_paused = true;
}

void R_Timer::resume() {
    if (!m_paused) return;
    const float age = m_pausedAge;
    m_paused = false;
    setAge(age);
    m_current = m_previous = age;
}
