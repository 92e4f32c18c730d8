/*
 * Names commands: gives each its id on first demand, turns a type's mangled name into its source
 * spelling, and beeps for ids without a command.
 */
#include "kavro/framework/Command.h"

#include "kavro/framework/CommandsMgr.h"
#include "platform/windows/Sound.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>

std::string KV_className(const std::type_info& type) {
    int status = 0;
    const std::unique_ptr<char, void (*)(void*)> name(
        abi::__cxa_demangle(type.name(), nullptr, nullptr, &status), std::free);
    // A name that cannot be demangled is given as it is.
    return name ? name.get() : type.name();
}

unsigned KV_Command::getId() {
    if (m_id == Unassigned) m_id = KV_CommandsMgr::instance().getCommandId(this);
    return m_id;
}

KV_CommandResult KV_NullCommand::execute(KV_CommandParams*) {
    MessageBeep();
    return KV_DONE;
}
