/*
 * Checks the mutex between threads, without and with a name, and between two programs that share a
 * name. In both tests an owner dies without unlocking, and the next one must still get the mutex.
 */
#include "platform/services/Mutex.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <mutex>
#include <thread>

using namespace platform;
using namespace std::chrono_literals;

namespace {

// Longer than a disk takes names, as with the mutex of a file far down in its folders.
const std::string name = "Zorvel test/" + std::string(300, 'x') + std::to_string(::getpid());

} // namespace

TEST(Mutex, OwnerMayTakeItAgain) {
    for (const bool named : {false, true}) {
        std::unique_ptr<Mutex> mutex(named ? new Mutex(name) : new Mutex);
        // Asks from another thread, since the owner itself would always get in.
        const auto isFree = [&] {
            bool free = false;
            std::thread([&] {
                if ((free = mutex->try_lock_for(20ms))) mutex->unlock();
            }).join();
            return free;
        };
        mutex->lock();
        EXPECT_TRUE(mutex->try_lock());
        mutex->unlock();
        EXPECT_FALSE(isFree());
        mutex->unlock();
        EXPECT_TRUE(isFree());
        std::thread([&] { mutex->lock(); }).join(); // dies as its owner
        // The longest wait there is: added to the present time without care, it would overflow.
        EXPECT_TRUE(mutex->try_lock_for(std::chrono::milliseconds::max()));
        mutex->unlock();
        EXPECT_TRUE(isFree());
    }
}

TEST(Mutex, IsSharedWithOtherProgramsAndFreedWhenTheyDie) {
    // The child writes a byte once it holds the mutex, so the parent does not try too early.
    int ready[2];
    ASSERT_EQ(::pipe(ready), 0);
    const pid_t other = ::fork();
    ASSERT_GE(other, 0); // a signal to -1 would reach every program
    if (other == 0) {
        Mutex mutex(name);
        mutex.lock();
        for (;;) {
            if (::write(ready[1], "", 1) == 1) ::pause();
        }
    }
    char byte;
    ASSERT_EQ(::read(ready[0], &byte, 1), 1);
    Mutex mutex(name);
    EXPECT_FALSE(mutex.try_lock());
    EXPECT_FALSE(mutex.try_lock_for(20ms));
    ::kill(other, SIGKILL);
    // SIGKILL runs no destructors, so the system has to free the mutex.
    EXPECT_TRUE(mutex.try_lock_for(10s));
    mutex.unlock();
    ::waitpid(other, nullptr, 0);
    ::close(ready[0]);
    ::close(ready[1]);
}
