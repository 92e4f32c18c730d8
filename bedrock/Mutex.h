#pragma once

#include "platform/services/Mutex.h"

class R_Mutex {
public:
    void lock() { m_mutex.lock(); }
    void unlock() { m_mutex.unlock(); }

private:
    platform::Mutex m_mutex;
};

// Holds a mutex for a block.
class R_MutexLock {
public:
    explicit R_MutexLock(R_Mutex* mutex) : m_mutex(mutex) { m_mutex->lock(); }
    ~R_MutexLock() { m_mutex->unlock(); }
    R_MutexLock(const R_MutexLock&) = delete;
    R_MutexLock& operator=(const R_MutexLock&) = delete;

private:
    R_Mutex* m_mutex;
};
