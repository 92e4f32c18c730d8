/*
 * Walks the messages of a level's state machines and swaps arguments that name a database record.
 * The command first settles an ArgumentReplacementMap: chooseOldName makes its key from the names
 * that collectDatabaseNames finds in use, unless the caller hands in a map, and chooseNewNames
 * fills in the values. Only then does replaceDatabaseNames touch the level, so giving up at a
 * prompt changes no message. Collecting and replacing share forEachKnownMessage, which passes over
 * comments and messages without a definition, and both ask KV_getDatabaseName which arguments
 * count.
 */
#include "kavro/commands/fsm/ReplaceDBNameCommand.h"

#include "bedrock/System.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/fsmeditor/FSMEditUndo.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>
#include <optional>

namespace {

constexpr const char* title = "Replace Database Name";

// Every message whose definition is known.
template <class Function> void forEachKnownMessage(KV_LevelEntity* root, Function&& function) {
    KV_FSMMessageInfoProvider& provider = KV_Scenedoc::instance()->accessMessageInfoProvider();
    root->visitTree([&](KV_LevelEntity* entity) {
        if (!entity->hasFSM()) return;
        entity->accessFSM()->forEachMessage([&](E_FSM::Message& message) {
            if (message.isCommentMessage()) return;
            if (const KV_MessageInfo* const info = provider.getMessageInfo(message.m_name))
                function(*entity->accessFSM(), message, *info);
        });
    });
}

// Returns the selected name, or nothing unless the dialog ends with OK. With a null `proposed` the
// dialog preselects a name by itself; an empty string makes it start with none.
template <class Names> std::optional<R_StringI> choose(const char* caption, const char* prompt,
                                                       const Names& names, const char* proposed = nullptr) {
    std::vector<CString> texts;
    for (const R_StringI& name : names) texts.emplace_back(name.c_str());
    MFC_TextSelDlg dialog(caption, prompt);
    dialog.setChoices(texts, proposed);
    if (dialog.DoModal() != IDOK) return {};
    return R_StringI(dialog.getSelection().GetString());
}

// What the user wants to replace; empty when he gave up.
ArgumentReplacementMap chooseOldName(const KV_SharedDB& database, KV_LevelEntity* level) {
    std::vector<R_StringI> types; // the first one is the usual choice
    for (const KV_DatabaseType& type : KV_databaseTypes) types.emplace_back(type.name);
    const auto typeName = choose(title, "Select type", types);
    if (!typeName) return {};
    const auto type = std::ranges::find_if(
        KV_databaseTypes, [&](const KV_DatabaseType& candidate) { return *typeName == candidate.name; });
    if (type == KV_databaseTypes.end()) return {};

    // Stays empty for all types but sounds, and an empty category is what makes the key below a
    // bare name.
    R_StringI category;
    if (type->type == KV_ARG_SOUND) {
        const auto chosen = choose("Replace Sound", "Sound category", database.soundCategories);
        if (!chosen) return {};
        category = *chosen;
    }
    const KV_SharedDB::Names used = collectDatabaseNames(level, type->type, category);
    if (used.empty()) {
        AfxMessageBox("Couldn't find any arguments of this type from the level.");
        return {};
    }
    const auto name = choose(title, "Replaced string", used);
    if (!name) return {};
    ArgumentReplacementMap replacements;
    // The key has to equal what KV_getDatabaseName fills in, as replaceDatabaseNames looks it up
    // by that. A sound "beep" of the category "ui" becomes "beep:ui". The value stays empty until
    // chooseNewNames sets it.
    replacements[{static_cast<int>(type->type), category.empty() ? *name : *name + ":" + category}];
    return replacements;
}

// False when the user gave up.
bool chooseNewNames(const KV_SharedDB& database, ArgumentReplacementMap& replacements) {
    for (auto& [old, replacement] : replacements) {
        R_StringI name = old.name, category;
        // Takes apart what chooseOldName joined: "beep:ui" gives the category "ui" and leaves
        // "beep" for the prompt. In other types a colon is part of the name.
        if (const std::size_t colon = name.find(':'); old.type == KV_ARG_SOUND && colon != R_StringI::npos) {
            category = name.substr(colon + 1);
            name.resize(colon);
        }
        if (old.type == KV_ARG_SOUND && !database.soundCategories.count(category)) {
            AfxMessageBox(R_STR("Invalid sound category. Cannot replace %s", old.name.c_str()));
            // The entry keeps the value it came with; if that is empty, replaceDatabaseNames
            // passes over it.
            continue;
        }
        const auto chosen =
            choose(title, R_STR("Replace %s with", name.c_str()),
                   KV_listDatabaseNames(database, static_cast<unsigned>(old.type), category), "");
        if (!chosen) return false;
        replacement = *chosen;
    }
    return true;
}

} // namespace

KV_SharedDB::Names collectDatabaseNames(KV_LevelEntity* root, unsigned type, const R_StringI& soundCategory) {
    KV_SharedDB::Names names;
    forEachKnownMessage(root, [&](const E_FSM&, const E_FSM::Message& message, const KV_MessageInfo& info) {
        SArgumentName name;
        // KV_getDatabaseName tells whether argument i names a record, and of which type. The
        // category of a sound is the argument right before its name.
        for (std::size_t i = 0; i < message.m_arguments.size(); ++i)
            if (KV_getDatabaseName(info, i, message.m_arguments, name) &&
                name.type == static_cast<int>(type) &&
                (type != KV_ARG_SOUND || message.m_arguments[i - 1] == soundCategory))
                names.insert(message.m_arguments[i]);
    });
    return names;
}

void replaceDatabaseNames(KV_LevelEntity* root, const ArgumentReplacementMap& replacements,
                          KV_FSMEditUndo* undo) {
    forEachKnownMessage(root, [&](const E_FSM& fsm, E_FSM::Message& message, const KV_MessageInfo& info) {
        // New names go into a copy while the lookup reads the old arguments, so a replaced
        // argument cannot change how a later one is understood.
        std::vector<E_FSM::Name> arguments = message.m_arguments;
        bool isChanged = false;
        SArgumentName name;
        for (std::size_t i = 0; i < arguments.size(); ++i) {
            if (!KV_getDatabaseName(info, i, message.m_arguments, name)) continue;
            const auto found = replacements.find(name);
            if (found == replacements.end() || found->second.empty()) continue;
            arguments[i] = found->second;
            isChanged = true;
        }
        if (!isChanged) return;
        // Saved before the message changes, since the record has to hold the old arguments.
        // Machines without a match are not saved.
        if (undo) undo->saveCopy(&fsm);
        message.m_arguments = std::move(arguments);
        message.updateArguments();
    });
}

bool KV_ReplaceDBNameInFSMsCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_ReplaceDBNameInFSMsCommand::execute(KV_CommandParams* params) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    // Without an application object, a database that has been created already is used.
    const KV_SharedDB* const database = app ? app->loadSharedDatabase() : KV_SharedDB::instance();
    if (!document || !database) return KV_NOT_EXECUTED;

    if (ArgumentReplacementMap* const given = params ? params->replacements : nullptr) {
        // Fills in the caller's own map, so the new names are still there for him afterwards.
        if (!chooseNewNames(*database, *given)) return KV_NOT_EXECUTED;
        replaceDatabaseNames(document->accessLevel(), *given, nullptr);
        return KV_DOCUMENT_CHANGED;
    }
    ArgumentReplacementMap replacements = chooseOldName(*database, document->accessLevel());
    if (replacements.empty() || !chooseNewNames(*database, replacements)) return KV_NOT_EXECUTED;
    // Made only after both names are known, so giving up leaves no empty step on the stack.
    KV_FSMEditUndo* const undo = KV_FSMEditUndo::create();
    undo->command = this;
    replaceDatabaseNames(document->accessLevel(), replacements, undo);
    document->getUndoStack()->push(undo);
    return KV_DOCUMENT_CHANGED;
}
