#pragma once

#include "platform/services/Module.h"

#include <string>
#include <vector>

class P_CPUDriver;
class P_Driver;

// The drivers that there are. A program makes one device when it wants to draw, chooses among its drivers and
// starts them; without it, scenes are data that nobody sees.
//
// Both kinds need init(): the CPU driver makes what the other one draws. With only one of them the picture
// stays black, without a word:
//
//     P_Device device;
//     device.getFirstDriver()->init();
//     device.getFirstCPUDriver()->init();
//
// Drivers lie as modules in the folder "drivers" beside the program. A game that is being made has none yet:
// it takes those that were installed with its libraries. A module exports two functions:
//
//     extern "C" bool P_attachDriver();  // links its drivers; false when there is nothing to draw on
//     extern "C" void P_detachDriver();  // after the device has deleted them
//
// What a driver made for a scene goes with it: a program deletes its meshes before the device.
class P_Device {
public:
    P_Device(); // loads the modules in the order of their names
    ~P_Device();
    P_Device(const P_Device&) = delete;
    P_Device& operator=(const P_Device&) = delete;

    static P_Device* getInstance() { return sm_instance; } // null while there is none

    // In the order in which they were linked; null ends the list.
    P_Driver* getFirstDriver() const;
    P_Driver* getNextDriver(const P_Driver* driver) const;
    P_CPUDriver* getFirstCPUDriver() const;
    P_CPUDriver* getNextCPUDriver(const P_CPUDriver* driver) const;

    // Each takes one finished line, and needs no device. Only the first writes unless it is switched on: the
    // others tell of every frame and of every pass of a material.
    static void verbose(const char* line);
    static void runtimeVerbose(const char* line);
    static void materialVerbose(const char* line);
    static inline bool m_bRuntimeVerbose = false, m_bMaterialVerbose = false;

private:
    friend P_Driver;
    friend P_CPUDriver;

    void attach(const std::string& fileName);
    void deleteDriversFrom(std::size_t driver, std::size_t cpuDriver);

    static P_Device* sm_instance;

    std::vector<platform::Module> m_modules;
    std::vector<P_Driver*> m_drivers; // owned; a driver that dies earlier takes itself out
    std::vector<P_CPUDriver*> m_cpuDrivers;
};
