/*
 * Loads drivers from shared libraries, keeps the list of those they register and takes everything
 * down again. The constructor attaches each library of one folder; during that call the drivers
 * add themselves to the device through sm_instance. The device owns both the driver objects and
 * the modules with their code, so the objects must go first. The rest walks the lists and passes
 * messages to the log.
 */
#include "outside/enginecore/driver/Device.h"

#include "bedrock/System.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/PrimitiveInstance.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <utility>

P_Device* P_Device::sm_instance = nullptr;

P_Device::P_Device() {
    // Must precede the loading: a driver looks for the device here to register, and would
    // otherwise stay out of its lists.
    sm_instance = this;
    const std::string beside = platform::programFolder() + "/drivers/";
    const std::string folder =
        platform::fileInfo(beside) ? beside : platform::libraryFolder() + "/../bin/drivers/";
    for (const platform::FileInfo& file : platform::listFolder(folder + "*.so")) attach(folder + file.name);
    if (m_drivers.empty())
        Sys->verbose("Nothing will be drawn: there is no driver in \"%s\"\n",
                     platform::shownName(beside).c_str());
}

P_Device::~P_Device() {
    // A program that starts anew may have made the next one already. Drivers leave the present one.
    P_Device* const next = std::exchange(sm_instance, this);
    // Stops the running driver only if it is one of this device's; another device's goes on
    // running.
    if (std::ranges::count(m_drivers, P_Driver::m_initializedDriver)) P_Driver::m_initializedDriver->deinit();
    if (std::ranges::count(m_cpuDrivers, P_CPUDriver::m_initializedCPUDriver))
        P_CPUDriver::m_initializedCPUDriver->deinit();
    deleteDriversFrom(0, 0);
    // Runs after the drivers are deleted, as their destructors lie in these modules. The last one
    // loaded goes first, and is dropped only after its detach function has returned. attach() has
    // made sure that there is such a function.
    for (; !m_modules.empty(); m_modules.pop_back()) m_modules.back().function<void()>("P_detachDriver")();
    sm_instance = next == this ? nullptr : next;
}

// The arguments tell how many drivers of each list stay. The loops delete from the back and end
// because a driver's destructor takes it out of its list.
void P_Device::deleteDriversFrom(std::size_t driver, std::size_t cpuDriver) {
    while (m_cpuDrivers.size() > cpuDriver) delete m_cpuDrivers.back();
    while (m_drivers.size() > driver) {
        P_PrimitiveInstance::freeDeviceParts(m_drivers.back()); // while it still is there for them
        delete m_drivers.back();
    }
}

void P_Device::attach(const std::string& fileName) {
    const auto refuse = [&](const char* reason) {
        Sys->verbose("The driver \"%s\" was not loaded: %s\n", platform::shownName(fileName).c_str(), reason);
    };
    platform::Module module;
    if (!module.load(fileName)) return refuse(platform::lastError().c_str());
    const auto attachDriver = module.function<bool()>("P_attachDriver");
    if (!attachDriver || !module.find("P_detachDriver")) return refuse("the file is no driver");

    // A library may register drivers and then fail. These counts tell which ones are its own: with
    // two drivers before, those from index 2 on are deleted.
    const std::size_t drivers = m_drivers.size(), cpuDrivers = m_cpuDrivers.size();
    try {
        if (attachDriver()) {
            m_modules.push_back(std::move(module));
            return;
        }
        refuse("it finds nothing to draw on");
    } catch (R_Exception* error) {
        refuse(error->getErrorMessage());
    }
    // Reached after a refusal as well as after an exception. The module is still held by the local
    // variable, so the destructors can run.
    deleteDriversFrom(drivers, cpuDrivers);
}

// Null ends the walk after the last driver, and is also the answer for one that is not in the
// list.
template <class Driver> static Driver* getNext(const std::vector<Driver*>& drivers, const Driver* driver) {
    auto at = std::find(drivers.begin(), drivers.end(), driver);
    return at == drivers.end() || ++at == drivers.end() ? nullptr : *at;
}

P_Driver* P_Device::getFirstDriver() const { return m_drivers.empty() ? nullptr : m_drivers.front(); }
P_Driver* P_Device::getNextDriver(const P_Driver* driver) const { return getNext(m_drivers, driver); }
P_CPUDriver* P_Device::getFirstCPUDriver() const {
    return m_cpuDrivers.empty() ? nullptr : m_cpuDrivers.front();
}
P_CPUDriver* P_Device::getNextCPUDriver(const P_CPUDriver* driver) const {
    return getNext(m_cpuDrivers, driver);
}

// The line is passed as an argument, not as the format, so a percent sign in it is printed as it
// stands.
void P_Device::verbose(const char* line) { Sys->verbose("%s", line); }
void P_Device::runtimeVerbose(const char* line) {
    if (m_bRuntimeVerbose) verbose(line);
}
void P_Device::materialVerbose(const char* line) {
    if (m_bMaterialVerbose) verbose(line);
}
