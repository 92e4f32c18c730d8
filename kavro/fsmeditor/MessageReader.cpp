/*
 * Turns one message line into the entity it addresses, the message and its arguments, checked
 * against the level and the message definitions. read() hands the line to the parser, which calls
 * back token by token: path tokens move m_path through the entity tree, the arrow turns it into
 * m_receiver, then the name picks a definition and the arguments go to the validator. help() makes
 * the same pass with m_help set, and the callbacks then also gather pieces, hint and completions
 * around the caret. Path, receiver and message name belong to one line, so beginLine() clears them
 * before the first token.
 */
#include "kavro/fsmeditor/MessageReader.h"

#include "scenedoc/document/Document.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

using Name = E_FSM::Name;
using Names = E_FSM::Names;

// 0 is for a receiver known by name alone and is never returned by getReceiverType(); -1 is for
// entities that take no messages.
constexpr int NamedReceiver = 0, OtherReceiver = -1;

// Whether messages can go to the entity or to something below it.
bool leadsToReceivers(const KV_LevelEntity* entity) {
    bool leads = false;
    // Portals and prefab content take no messages themselves but count here, so that completion
    // still shows the way through them.
    entity->visitTree([&](const KV_LevelEntity* inside) {
        leads = leads || KV_MessageReader::getReceiverType(inside) != OtherReceiver ||
                inside->getEntityId() == KV_TYPE_PORTAL || inside->getEntityId() == KV_TYPE_PREFAB_CONTENT;
    });
    return leads;
}

} // namespace

int KV_MessageReader::getReceiverType(const KV_LevelEntity* entity) {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    // Tested before the entity id, so a dynamic mesh is a 1 even if it is a trigger that would
    // otherwise be a 3.
    if (mesh && mesh->isDynamic()) return 1;
    switch (entity->getEntityId()) {
    case KV_TYPE_MESH:
        return static_cast<const KV_LevelEntityMesh*>(entity)->isTrigger() ? 3 : OtherReceiver;
    case KV_TYPE_PREFAB:
    case KV_TYPE_FSM:
        return 2;
    case KV_TYPE_TRIGGER:
        return 3;
    case KV_TYPE_ITEM:
        return 4;
    case KV_TYPE_ENEMY:
        return 5;
    case KV_TYPE_PLAYER:
        return 6;
    case KV_TYPE_LEVEL:
    case KV_TYPE_WAYPOINT:
    case KV_TYPE_JUMPPOINT:
    case KV_TYPE_DYN_POINTLIGHT:
    case KV_TYPE_POLYGON_GROUP:
    case KV_TYPE_RADIOSITY_LIGHT:
    case KV_TYPE_PORTAL:
    case KV_TYPE_PREFAB_CONTENT:
    case KV_TYPE_TRI_MESH:
    case KV_TYPE_AI_NODE:
    case KV_TYPE_FLARE:
    case KV_TYPE_VOL_LIGHTING_BOX:
        break;
    }
    return OtherReceiver;
}

bool KV_MessageReader::read(const E_FSM& fsm, const Name& handler, const char* line, E_FSM::Message* message,
                            int* badArgument) {
    // The callbacks reach the machine, its owner and the handler through these members, so they
    // must be set before parse() runs.
    m_fsm = &fsm;
    m_handler = handler;
    m_line = line;
    const auto* const prefab = KV_HierarchyUtils::getParentPrefab(owner(), true);
    // The prefab found may be the owner itself; a machine that sits on the prefab is not bound by
    // the limits for prefab content.
    m_openPrefab = prefab == owner() ? nullptr : prefab;
    if (!m_parser.parse(line, badArgument)) return false;
    if (!message) return true;

    message->m_text = line;
    message->m_name = m_messageName;
    // Without an entity, as for `activator`, the message is global and its target name empty.
    message->m_pTarget = m_receiver.entity;
    message->m_bGlobal = !m_receiver.entity;
    message->m_targetName =
        m_receiver.entity ? KV_HierarchyUtils::getFullyQualifiedName(m_receiver.entity) : "";
    message->m_memo.clear();
    message->m_arguments = m_validator.getArgumentTexts();
    message->m_argumentEntities = m_validator.getArgumentTargets();
    message->nameArguments(); // however the designer calls them
    return true;
}

KV_LineHelp KV_MessageReader::help(const E_FSM& fsm, const Name& handler, const char* line, int caret) {
    KV_LineHelp help;
    m_help = &help;
    // Kept within the line, since reportToken() cuts text out of m_line up to this column.
    m_caret = std::min(caret, static_cast<int>(std::strlen(line)));
    help.isValid = read(fsm, handler, line, nullptr);
    // The pointer leads to a local, and null is what keeps a plain read() from collecting help.
    m_help = nullptr;
    return help;
}

void KV_MessageReader::beginLine() {
    m_path = m_receiver = {};
    m_messageName.clear();
    m_error = nullptr;
    // Until a name is found, getArgumentCount() gives -1 and reportToken() has no arguments to
    // hint at.
    m_validator.setMessage(nullptr);
}

// --- whom the line speaks to

bool KV_MessageReader::checkPathToken(const Token& token, int start, int end, bool& incomplete) {
    m_error = nullptr;
    switch (token.type) {
    case TOKEN_KEYWORD_THIS:
        m_path = {owner()};
        return true;
    case TOKEN_KEYWORD_PARENT:
        // Each `parent` climbs one step from where the path stands, so `parent::parent` is the
        // owner's grandparent. At the top there is no parent and the token is refused.
        m_path = {(m_path.entity ? m_path.entity : owner())->getParent()};
        return m_path.entity != nullptr;
    case TOKEN_SCOPE_OPERATOR:
        if (!enterScope()) return false;
        if (isCaretIn(end, end)) offer(end, end, listReceivers({}));
        return true;
    case TOKEN_DEREF_OPERATOR:
        // The path starts empty again, so that paths in the arguments do not continue from the
        // receiver. The parser has handed over the receiver text by now, which listMessages()
        // needs through isAllowed().
        m_receiver = std::exchange(m_path, {});
        if (isCaretIn(end, end)) offer(end, end, listMessages({}));
        return true;
    }
    // Must come before followName() moves m_path, which here still stands for the scope of the
    // name.
    if (isCaretIn(start, end)) offer(start, end, listReceivers(prefix(token.text, start)));
    return followName(token.text.c_str(), incomplete);
}

bool KV_MessageReader::enterScope() {
    if (m_path.isNamed) return false;
    // A prefab must work wherever it is placed. Names of arguments are always written in full, so of them it
    // counts where they lead.
    if (m_openPrefab && m_messageName.empty()) {
        // An empty m_messageName means that the receiver is being read. A leading `::` has no
        // entity yet and is refused as a full name; a scope behind a prefab is refused too.
        if (!m_path.entity)
            m_error = "Prefab content cannot refer to anything with a fully qualified name!";
        else if (m_path.entity->getEntityId() == KV_TYPE_PREFAB)
            m_error = "Prefab content cannot refer to anything outside the prefab!";
        if (m_error) return false;
    }
    // A leading `::` starts at the topmost ancestor of the owner; otherwise the path stays where
    // it is.
    if (!m_path.entity)
        for (m_path.entity = owner(); m_path.entity->getParent();) m_path.entity = m_path.entity->getParent();
    return true;
}

bool KV_MessageReader::followName(const Name& name, bool& incomplete) {
    // The first name is sought among the owner's children, a later one among those of the entity
    // reached. Children go first, so a child called `player` hides the special meaning of that
    // name.
    KV_LevelEntity* const scope = m_path.entity ? m_path.entity : owner();
    m_path = {scope->hasChildNamed(name.c_str())};
    if (m_path.entity) return true;
    if (name == "activator") {
        m_path.isNamed = m_handler == "T_Activate" || m_handler == "DO_MovedToInvalidPosition" ||
                         m_handler == "DO_MovedToInvalidPositionEnds";
        if (!m_path.isNamed)
            m_error = "Activator only allowed inside T_Activate/DO_MovedToInvalidPosition(-Ends)";
        return m_path.isNamed;
    }
    if (name == "player" && owner()->getDocument()) m_path.entity = owner()->getDocument()->accessPlayer();
    if (m_path.entity) return true;
    // Without definitions nothing can be ruled out, so any name passes. With them an unknown name
    // counts as incomplete, since it may be the start of a longer one.
    m_path.isNamed = !m_validator.hasDefinitions() || m_validator.getNamedReceivers().count(name) != 0;
    incomplete = !m_path.isNamed;
    return m_path.isNamed;
}

// --- what the line tells it

bool KV_MessageReader::isAllowed(const KV_MessageInfo& info) const {
    // A receiver that is not named has an entity by now, or its path would have been refused. A
    // definition without a name fits every named receiver, another only the exact text in the
    // line.
    const int type = m_receiver.isNamed ? NamedReceiver : getReceiverType(m_receiver.entity);
    return std::ranges::any_of(info.receivers, [&](const auto& receiver) {
        return static_cast<int>(receiver.type) == type &&
               (type != NamedReceiver || receiver.name.empty() || receiver.name == m_receiverText);
    });
}

bool KV_MessageReader::checkMessageName(const std::string& name, int start, int end, bool& incomplete) {
    const auto& messages = m_validator.getMessages();
    const auto found = messages.find(name.c_str());
    const KV_MessageInfo* const info = found == messages.end() ? nullptr : &found->second;
    m_validator.setMessage(info);
    m_messageName = name.c_str();
    if (isCaretIn(start, end)) {
        const Names names = listMessages(prefix(name, start));
        offer(start, end, names);
        // Only a name under the caret can be incomplete. The parser looks at the flag only when
        // the name is refused.
        incomplete = !names.empty();
        if (info) {
            // Descriptions `speed` and `key` of a message `Open` give the hint `Open( speed, key
            // );`.
            CString arguments;
            for (const auto& argument : info->arguments)
                arguments += (arguments.IsEmpty() ? "" : ", ") + CString(argument.description.c_str());
            m_help->hint = CString(info->name.c_str()) + "( " + arguments + " );";
        }
    }
    return info ? isAllowed(*info) : !m_validator.hasDefinitions();
}

int KV_MessageReader::getArgumentCount() {
    return m_validator.getMessage() ? static_cast<int>(m_validator.getMessage()->arguments.size()) : -1;
}

void KV_MessageReader::beginArgument(const Token& token, int start, int end) {
    if (!isCaretIn(start, end)) return;
    Name typed = prefix(token.text, start);
    // In `"fast"` with the caret behind the `a`, candidates are sought for `fa`, while the columns
    // offered still cover the quotes.
    if (typed.starts_with('"')) typed.erase(0, 1);
    offerArguments(start, end, typed);
}

bool KV_MessageReader::checkArgument(const Token& value, const std::string& text, int* context) {
    // An argument such as `::hall::door` has left m_path at its last name. Without this a later
    // `::` would go on from there instead of from the top.
    m_path = {};
    if (getArgumentCount() == 0) return true; // the parser says that there are too many
    // Taken before the check, so that it names this argument even if the validator moves on.
    const int index = static_cast<int>(m_validator.getArgumentIndex());
    KV_LevelEntity* target = nullptr;
    // Within an open prefab an entity named by an argument must lie inside the prefab or be the
    // player. An argument that leaves target null skips that test.
    const bool isValid = m_validator.checkArgument(value, text, target, m_receiver.entity, *m_fsm) &&
                         (!m_openPrefab || !target || target->isParent(m_openPrefab) ||
                          target->getEntityId() == KV_TYPE_PLAYER);
    if (!isValid && context) *context = index;
    return isValid;
}

// --- help

Name KV_MessageReader::prefix(const std::string& text, int start) const {
    // With `Open` starting at column 6 and the caret at 8 this is `Op`; a caret before the token
    // gives an empty prefix.
    return text.substr(0, static_cast<std::size_t>(std::max(m_caret - start, 0))).c_str();
}

// Needs m_help. It replaces what an earlier token has offered: in `this->Open` with the caret at 6
// both the arrow and the name offer, and the columns end up as 6 to 10.
void KV_MessageReader::offer(int start, int end, const Names& names) {
    m_help->start = start;
    m_help->end = end;
    m_help->completions.clear();
    for (const Name& name : names) m_help->completions.emplace_back(name.c_str());
}

void KV_MessageReader::offerArguments(int start, int end, const Name& prefix) {
    offer(start, end, {});
    const KV_LevelEntity* root = owner(); // of the level, or of the open prefab, which names nothing outside
    while (root != m_openPrefab && root->getParent()) root = root->getParent();
    for (const Name& name : m_validator.listCandidates(prefix, m_receiver.entity, *m_fsm, *root))
        m_help->completions.emplace_back(E_FSM::Message::written(name).c_str());
}

Names KV_MessageReader::listReceivers(const Name& prefix) const {
    Names names;
    const auto add = [&](const Name& name) {
        if (name.starts_with(prefix)) names.insert(name);
    };
    if (m_path.isNamed) return names;
    // A receiver is offered only if it leads to something that takes messages, while an argument
    // may name any child.
    for (const KV_LevelEntity* child : (m_path.entity ? m_path.entity : owner())->getChildren())
        if (const Name name = child->getName().GetString();
            name.starts_with(prefix) && (!m_messageName.empty() || leadsToReceivers(child)))
            names.insert(name);
    if (m_path.entity) return names;
    for (const Name& name : m_validator.getNamedReceivers()) add(name);
    for (const char* name : {"this", "parent", "player"}) add(name);
    return names;
}

Names KV_MessageReader::listMessages(const Name& prefix) const {
    Names names;
    const auto& messages = m_validator.getMessages();
    // The map is sorted, so the names with this prefix stand together and the walk can end at the
    // first without it.
    for (auto i = messages.lower_bound(prefix); i != messages.end() && i->first.starts_with(prefix); ++i)
        if (isAllowed(i->second)) names.insert(i->second.name);
    return names;
}

void KV_MessageReader::reportToken(const Token& token, int start, int end, const char* message) {
    if (!m_help) return;
    m_help->pieces.push_back({start, end, token.type});
    if (message) m_help->hint = CString(message).TrimRight();
    const KV_MessageInfo* const info = m_validator.getMessage();
    // Tokens come from left to right, so the last bracket or comma before the caret decides. The
    // text of a failure stays as the hint.
    if (message || !info || m_caret < end) return;
    if (token.type == TOKEN_CLOSE_PAREN) {
        m_help->hint.Empty();
        m_help->completions.clear();
    } else if (token.type == TOKEN_OPEN_PAREN || token.type == TOKEN_COMMA) {
        const std::size_t index = m_validator.getArgumentIndex();
        m_help->hint = index < info->arguments.size() ? info->arguments[index].description.c_str() : "";
        // Nothing of it is written yet.
        if (std::string(m_line + end, m_line + m_caret).find_first_not_of(" \t") == std::string::npos)
            offerArguments(m_caret, m_caret, {});
    }
}
