/*
 * Judges the arguments of one message from left to right, and lists what could stand next.
 * setMessage() chooses the definition and empties the lists; each argument that checkArgument()
 * accepts is appended, so the length of m_texts is the index of the next one. Names of entities
 * are looked up in the machine, other values by isValue(). Where the receiver or the database is
 * not known, a value that depends on it passes instead of being called wrong.
 */
#include "kavro/fsmeditor/FSMMsgValidator.h"

#include "kavro/framework/OutputWindow.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityMesh.h"

#include <algorithm>

namespace {

using Name = E_FSM::Name;

// --- how a value is written

bool isWritten(const Name& format, const Token& token) {
    // Names may begin with a digit, so that most numbers look like names.
    const auto isNumber = [&](std::initializer_list<int> types) {
        // A "12" that was scanned as an identifier thus still passes for "%i" if the scanner also
        // matches it as an integer.
        return std::ranges::any_of(types, [&](int type) {
            return token.type == type ||
                   (token.type == TOKEN_IDENTIFIER && Scanner::matchesToken(type, token.text.c_str()));
        });
    };
    if (format == "%i" || format == "%d") return isNumber({TOKEN_INTEGER});
    if (format == "%f") return isNumber({TOKEN_FLOAT, TOKEN_INTEGER});
    if (format == "%x" || format == "0x%x") return isNumber({TOKEN_HEXNUM});
    // The type of the token does not matter here, since words and digits are both allowed.
    if (format == "%b")
        return E_FSM::Names{"false", "off", "no", "true", "on", "yes", "0", "1"}.count(token.text.c_str()) !=
               0;
    // A text that looks like a number loses its quotes when names in its line change.
    return (format == "%s" || format == "%os") && token.type != TOKEN_HEXNUM;
}

Name withoutQuotes(const std::string& text) {
    // In "door" with its quotes the closing one is at 5, so 5 - 1 = 4 characters are taken from 1
    // on. Two quotes alone give an empty name, and without a closing quote everything after the
    // first is taken.
    return text.starts_with('"') ? Name(text.substr(1, text.find('"', 1) - 1).c_str()) : Name(text.c_str());
}

// --- what entities are

bool isDynamic(const KV_LevelEntity* entity) {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    return mesh && mesh->isDynamic();
}

// Whether arguments of the type name entities.
bool namesEntity(unsigned type) {
    // KV_ARG_AI_GROUP is not among them: a group is a name kept by the document, and isValue()
    // looks it up there.
    return std::ranges::count(std::initializer_list<unsigned>{KV_ARG_AI_TARGET, KV_ARG_JUMPPOINT, KV_ARG_ROOM,
                                                              KV_ARG_MOVING_OBJECT, KV_ARG_PORTAL,
                                                              KV_ARG_TRIGGER, KV_ARG_CHARACTER, KV_ARG_PLACE,
                                                              KV_ARG_WAYPOINT, KV_ARG_MACHINE},
                              type) != 0;
}

bool mayBePlayer(unsigned type) {
    return type == KV_ARG_AI_TARGET || type == KV_ARG_MOVING_OBJECT || type == KV_ARG_CHARACTER ||
           type == KV_ARG_PLACE;
}

bool fits(const KV_LevelEntity* entity, unsigned type) {
    const int kind = entity->getEntityId();
    // The player is settled here for all types, by the same rule that lets the word "player" stand
    // in isValue().
    if (kind == KV_TYPE_PLAYER) return mayBePlayer(type);
    switch (type) {
    case KV_ARG_AI_TARGET:
        return kind == KV_TYPE_ENEMY || kind == KV_TYPE_TRIGGER || kind == KV_TYPE_FSM || isDynamic(entity);
    case KV_ARG_JUMPPOINT:
        return kind == KV_TYPE_JUMPPOINT;
    case KV_ARG_ROOM: {
        // The kind does not tell a room from another mesh, so the mesh itself is asked.
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity);
        return mesh && mesh->isRoom();
    }
    case KV_ARG_MOVING_OBJECT:
        return kind == KV_TYPE_ENEMY || kind == KV_TYPE_FSM || isDynamic(entity);
    case KV_ARG_PORTAL:
        return kind == KV_TYPE_PORTAL;
    case KV_ARG_TRIGGER:
        return kind == KV_TYPE_TRIGGER;
    case KV_ARG_CHARACTER:
        return kind == KV_TYPE_ENEMY;
    case KV_ARG_PLACE:
    case KV_ARG_WAYPOINT:
        return kind == KV_TYPE_WAYPOINT;
    case KV_ARG_MACHINE:
        return kind == KV_TYPE_FSM || kind == KV_TYPE_TRIGGER || kind == KV_TYPE_WAYPOINT;
    }
    return false;
}

// --- what a receiver has

// The machine that is being edited stands for that of its entity.
const E_FSM* machineOf(const KV_LevelEntity* receiver, const E_FSM& fsm) {
    // A state added during this edit is found in `fsm` but not yet in the entity's own machine.
    // The receiver must not be null, but the result may be, for an entity without a machine.
    return receiver == fsm.getParent() ? &fsm : receiver->getFSM();
}

const KV_MeshAnimations* animationsOf(const KV_LevelEntity* receiver) {
    // The cast turns a null receiver into a null result, which listCandidates() relies on.
    const auto* const mesh = dynamic_cast<const KV_AnimationInterface*>(receiver);
    return mesh && isDynamic(receiver) ? mesh->getAnimations() : nullptr;
}

const X_SharedDBSkin* skinOf(const KV_LevelEntity* receiver) {
    const auto* const enemy = dynamic_cast<const KV_LevelEntityEnemy*>(receiver);
    // For an enemy this needs the database; isValue() has returned before when there is none.
    return enemy ? KV_SharedDB::instance()->getSkinContainer()->find(enemy->getSharedDBName().c_str())
                 : nullptr;
}

} // namespace

KV_FSMMsgValidator::KV_FSMMsgValidator()
    : m_provider(&KV_Scenedoc::instance()->accessMessageInfoProvider()) {}

void KV_FSMMsgValidator::reset() {
    m_provider->reset();
    // m_message points into the provider's messages, so it must not be used beyond their reset.
    setMessage(nullptr);
    m_namedReceivers.clear();
    // A receiver of type 0 that has a name is a fixed word, not a kind of entity. These words are
    // gathered over all messages.
    for (const auto& [name, message] : m_provider->getMessages())
        for (const auto& receiver : message.receivers)
            if (receiver.type == 0 && !receiver.name.empty()) m_namedReceivers.insert(receiver.name);

    // An empty text is remembered as well, so a problem that went away and came back is told
    // again: of A, A, nothing, A the first and the last give a warning.
    const auto tellOnce = [](const CString& text, CString& told) {
        if (!text.IsEmpty() && text != told) KV_OutputWindowController::instance().warning(text);
        told = text;
    };
    // Static, so that several validators together tell a problem once.
    static CString toldDefinitions, toldDatabase;
    CString problem = m_provider->getError().c_str();
    problem.Replace("\n", " "); // a row has one line
    if (!problem.IsEmpty())
        problem = "Not all messages are checked, since \"messages.txt\" cannot be read: " + problem;
    else if (!hasDefinitions())
        problem = "\"messages.txt\" defines no message: what they mean is not checked.";
    tellOnce(problem, toldDefinitions);
    tellOnce(KV_SharedDB::instance() ? ""
                                     : "There is no game database: its names in messages are not checked.",
             toldDatabase);
}

void KV_FSMMsgValidator::setMessage(const KV_MessageInfo* info) {
    // Only the pointer is kept, so the definition has to outlive its use here. Null stands for a
    // message without a definition.
    m_message = info;
    m_texts.clear();
    m_targets.clear();
}

bool KV_FSMMsgValidator::checkArgument(const Token& token, const std::string& text, KV_LevelEntity*& target,
                                       const KV_LevelEntity* receiver, const E_FSM& fsm) {
    KV_LevelEntity* named = target = nullptr;
    const Name value = withoutQuotes(text);
    if (m_message) {
        // More arguments than the definition has are wrong. The check also keeps the index below
        // in range.
        if (m_texts.size() >= m_message->arguments.size()) return false;
        const Name& format = m_message->arguments[m_texts.size()].format;
        if (!isWritten(format, token)) return false;
        const unsigned type = nextType();
        // An optional text may be left empty, and then nothing is looked up. It is still appended,
        // so that the next argument gets the right index.
        if (format != "%os" || text != "\"\"") {
            if (namesEntity(type)) target = fsm.findArgument(value);
            // An entity that was found has to fit the type. A name that finds none may still be a
            // word such as "player" or a group, which isValue() decides.
            if (target ? !fits(target, type) : !isValue(value, type, receiver, fsm)) return false;
        }
        // Who is named in full may get another name, also where anything may stand.
        if (type == KV_ARG_ANYTHING && value.starts_with("::")) named = fsm.findArgument(value);
    } else {
        // Without a definition any value passes, but an entity it names is still reported.
        target = fsm.findArgument(value);
    }
    // Reached only by accepted values, so after a failure the length still gives the index of the
    // wrong argument. Both lists grow together and share their indices.
    m_texts.push_back(value);
    // An entity named where anything may stand goes into the list, while the caller's target stays
    // null.
    m_targets.push_back(target ? target : named);
    return true;
}

bool KV_FSMMsgValidator::isValue(const Name& text, unsigned type, const KV_LevelEntity* receiver,
                                 const E_FSM& fsm) const {
    // The machine must have a parent, even when the argument has nothing to do with the document.
    const KV_Document* const document = fsm.getParent()->getDocument();
    const auto isGroup = [&] { return document && document->getAICharacterGroups().count(text) != 0; };
    if (mayBePlayer(type) && text == "player") return true;
    if (type == KV_ARG_AI_TARGET) return text == "enemies" || isGroup();
    if (type == KV_ARG_AI_GROUP) return isGroup();
    // For the remaining types only an entity would do, and the caller has found none.
    if (namesEntity(type)) return false;

    // What only the game knows as "activator" may have everything.
    if (type == KV_ARG_ANIMATION) {
        const KV_MeshAnimations* const animations = animationsOf(receiver);
        // An unknown receiver lets each name pass, whereas a known one without animations lets
        // none pass.
        return !receiver || (animations && animations->find(text));
    }
    if (type == KV_ARG_CUSTOM_EVENT || type == KV_ARG_STATE || type == KV_ARG_TIMER) {
        // The same holds for events, states and timers: only a known receiver can lack them.
        if (!receiver) return true;
        const E_FSM* const machine = machineOf(receiver, fsm);
        return machine && (type == KV_ARG_CUSTOM_EVENT ? machine->hasCustomEvent(text)
                           : type == KV_ARG_STATE      ? machine->hasState(text)
                                                       : machine->hasTimer(text));
    }

    const KV_DatabaseType* const kind = KV_findDatabaseType(type);
    // These three types take whatever is written, since there is no table to look in. Other types
    // without a table are refused.
    if (!kind && type != KV_ARG_TEXT)
        return type == KV_ARG_LISTED || type == KV_ARG_FREE || type == KV_ARG_ANYTHING;
    const KV_SharedDB* const database = KV_SharedDB::instance();
    if (!database) return true;
    if (!kind) return database->getStringTable()->doesStringExist(text.c_str());
    // The type's entry holds a pointer to a member, which picks the table of the database to
    // search.
    if (kind->records) return (database->*kind->records).count(text) != 0;
    if (type == KV_ARG_SOUND) {
        // The category of a sound is the argument before it. That is still the last in m_texts,
        // because the value being checked is appended only afterwards. With no category, or an
        // unknown one, the sound passes.
        const auto* const category =
            m_texts.empty() ? nullptr : database->getSoundCategoryContainer()->find(m_texts.back().c_str());
        return !category || category->getSoundContainer()->find(text.c_str());
    }
    const X_SharedDBSkin* const skin = skinOf(receiver);
    // The call needs somewhere to put the index; only whether the name was found counts. A
    // receiver without a known skin lets the name pass.
    int index;
    return !skin || skin->getAnimationContainer()->getAnimationIndex(index, text.c_str());
}

E_FSM::Names KV_FSMMsgValidator::listCandidates(const Name& prefix, const KV_LevelEntity* receiver,
                                                const E_FSM& fsm, const KV_LevelEntity& root) const {
    E_FSM::Names names;
    if (!m_message || m_texts.size() >= m_message->arguments.size()) return names;
    // What is compared with the prefix and what is put in can differ: "do" finds an entity called
    // "door" by its short name, but its qualified name is offered.
    const auto offer = [&](const Name& name, const Name& value) {
        if (name.starts_with(prefix)) names.insert(value);
    };
    const auto offerAll = [&](const auto& all) {
        for (const Name& name : all) offer(name, name);
    };
    const unsigned type = nextType();
    const auto& definition = m_message->arguments[m_texts.size()];
    if (definition.type != KV_ARG_DEPENDENT) // whose values are those of the first argument
        for (const auto& value : definition.values) offer(value.string, value.string);
    // isWritten() accepts eight spellings, but one pair is enough to choose from.
    if (definition.format == "%b") offerAll(E_FSM::Names{"no", "yes"});
    if (mayBePlayer(type)) offer("player", "player");
    if (type == KV_ARG_AI_TARGET) offer("enemies", "enemies");

    const KV_Document* const document = fsm.getParent()->getDocument();
    if (document && (type == KV_ARG_AI_TARGET || type == KV_ARG_AI_GROUP))
        for (const auto& [group, count] : document->getAICharacterGroups()) offer(group, group);
    if (namesEntity(type))
        root.visitTree([&](const KV_LevelEntity* entity) {
            // A room opens and closes its own exits only.
            const bool isOthers = type == KV_ARG_PORTAL && receiver && fits(receiver, KV_ARG_ROOM) &&
                                  entity->getParent() != receiver;
            // The player is left out because the word "player" has been offered already.
            if (entity->getEntityId() != KV_TYPE_PLAYER && fits(entity, type) && !isOthers)
                offer(entity->getName().GetString(), entity->getQualifiedName());
        });
    if (const KV_MeshAnimations* const animations = animationsOf(receiver);
        animations && type == KV_ARG_ANIMATION)
        for (const auto& [name, animation] : *animations) offer(name, name);
    if (const E_FSM* const machine = receiver ? machineOf(receiver, fsm) : nullptr) {
        if (type == KV_ARG_CUSTOM_EVENT) offerAll(machine->getCustomStrings());
        if (type == KV_ARG_STATE) offerAll(machine->getStates());
        if (type == KV_ARG_TIMER)
            for (const auto& [name, timer] : machine->getTimers()) offer(name, name);
    }
    // The argument before is passed along because a list can depend on it, as sounds do on their
    // category. isValue() then drops what this receiver does not have.
    if (const KV_SharedDB* const database = KV_SharedDB::instance())
        for (const Name& name :
             KV_listDatabaseNames(*database, type, m_texts.empty() ? Name() : m_texts.back()))
            // A skin has its own animations.
            if (name.starts_with(prefix) && isValue(name, type, receiver, fsm)) names.insert(name);
    return names;
}
