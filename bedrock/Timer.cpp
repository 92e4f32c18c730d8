/*
 * Derives the age from a start time, so that setting an age only moves the start, while a paused
 * timer answers with the age it stored.
 */
#include "bedrock/Timer.h"

#include "platform/services/Time.h"

double R_Timer::getExactAge() const {
    return m_paused ? m_pausedAge : double(platform::nanoseconds() - m_start) * 1e-9;
}

void R_Timer::setAge(double age) {
    m_start = platform::nanoseconds() - static_cast<std::int64_t>(age * 1e9);
    m_pausedAge = age;
    m_current = m_previous = 0;
}

float R_Timer::sample() {
    m_previous = m_current;
    m_current = getExactAge();
    return getDelta();
}

void R_Timer::reset() {
    m_paused = false;
    setAge(0);
}

void R_Timer::pause() {
    if (m_paused) return;
    m_pausedAge = m_current = m_previous = getExactAge();
    m_paused = true;
}

void R_Timer::resume() {
    if (!m_paused) return;
    const double age = m_pausedAge;
    m_paused = false;
    setAge(age);
    // setAge zeroed both samples. After a pause at 5 s the next delta counts from 5, without the
    // pause.
    m_current = m_previous = age;
}
