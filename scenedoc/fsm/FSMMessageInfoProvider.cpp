/*
 * Reads message definitions from a script file into a map and answers lookups from it. The
 * constructor and reset() both go through initMessageInfoData(), which turns a thrown R_Exception
 * into stored error text. An entry enters the map after its whole block has been parsed, so a
 * failure leaves the messages before it usable.
 */
#include "scenedoc/fsm/FSMMessageInfoProvider.h"

#include "bedrock/Script.h"
#include "platform/services/Text.h"

#include <cstdio>
#include <utility>

namespace {

constexpr unsigned AnyNumber = 0x7FFFFFFF;

// No length goes along with these tables, so the empty entry has to stay last.
constexpr R_Script::Blocks messageBlocks[] = {
    {"Msg", 1, 1}, {"Argument", 0, AnyNumber}, {"Receiver", 1, AnyNumber}, {}};
constexpr R_Script::Blocks argumentBlocks[] = {{"General", 1, 1}, {"Value", 0, AnyNumber}, {}};

} // namespace

// The pointer leads into the map: it outlives later insertions, but not reset().
KV_FSMMessageInfoProvider::MessageInfo* KV_FSMMessageInfoProvider::getMessageInfo(const R_StringI& name) {
    const auto found = m_messages.find(name);
    return found == m_messages.end() ? nullptr : &found->second;
}

void KV_FSMMessageInfoProvider::reset() {
    // Reading adds or replaces entries, so without this a message gone from the file would stay
    // known.
    m_messages.clear();
    initMessageInfoData();
}

void KV_FSMMessageInfoProvider::initMessageInfoData() {
    // Otherwise the error of an earlier attempt would outlive a successful one.
    m_error.clear();
    try {
        readMessageInfos("messages.txt");
    } catch (const R_Exception* error) {
        m_error = error->getErrorMessage();
        std::printf("%s\n", platform::readable(m_error).c_str());
    }
}

void KV_FSMMessageInfoProvider::readMessageInfos(const char* fileName) {
    R_Script script(fileName);
    // Shared by the string variables below: the next parse into the same buffer overwrites it, so
    // its text is copied out first.
    char text[256], description[256];
    for (unsigned i = 0; i < script.count(); ++i) {
        const R_ScriptLock message(script, i);
        script.blockCheck(messageBlocks, false);
        MessageInfo info;

        const R_Script::Variables name[] = {{"Name", text, nullptr, &R_Script::t_string}, {}};
        script.parse(name, "Msg", 0, true);
        info.name = text;

        // Sized before the loop, because parse() gets addresses inside the elements and a later
        // growth would move them.
        info.arguments.resize(script.count("Argument"));
        for (unsigned k = 0; k < info.arguments.size(); ++k) {
            const R_ScriptLock block(script, "Argument", k);
            script.blockCheck(argumentBlocks, false);
            Argument& argument = info.arguments[k];
            const R_Script::Variables general[] = {{"Format", text, nullptr, &R_Script::t_string},
                                                   {"Type", &argument.type, "0", &R_Script::t_unsigned},
                                                   {"Description", description, nullptr, &R_Script::t_string},
                                                   {}};
            script.parse(general, "General", 0, true);
            argument.format = text;
            argument.description = description;

            argument.values.resize(script.count("Value"));
            for (unsigned j = 0; j < argument.values.size(); ++j) {
                const R_Script::Variables value[] = {
                    {"String", text, nullptr, &R_Script::t_string},
                    {"DependentType", &argument.values[j].dependentType, "0", &R_Script::t_unsigned},
                    {}};
                script.parse(value, "Value", j, true);
                argument.values[j].string = text;
            }
        }

        info.receivers.resize(script.count("Receiver"));
        for (unsigned j = 0; j < info.receivers.size(); ++j) {
            const R_Script::Variables receiver[] = {
                {"Type", &info.receivers[j].type, nullptr, &R_Script::t_unsigned},
                {"Name", text, "", &R_Script::t_string},
                {}};
            script.parse(receiver, "Receiver", j, true);
            info.receivers[j].name = text;
        }
        // The key is the block's name, not the "Name" variable kept in info.name. A second block
        // of the same name replaces the first.
        m_messages[script.getBlockName()] = std::move(info); // known once it has been read whole
    }
}
