/*
 * Finds children by name whatever the letter case, and works out free names by putting numbers
 * behind a base. One index leads from the folded name to the child; a second, made by the first
 * request for a unique name, holds the numbers in use for each base. Insert and erase keep both in
 * step, so a child has to be erased under its old name before it is entered under a new one.
 */
#include "scenedoc/entities/ChildNames.h"

#include "platform/services/DiskPath.h"
#include "scenedoc/entities/LevelEntity.h"

#include <algorithm>

namespace {

std::string fold(std::string text) {
    for (char& c : text) c = platform::foldCase(c);
    return text;
}

} // namespace

KV_LevelEntity* KV_ChildNames::find(const CString& name) const {
    const auto found = m_children.find(fold(name.GetString()));
    return found == m_children.end() ? nullptr : found->second;
}

void KV_ChildNames::insert(const CString& name, KV_LevelEntity* child) {
    // A name that is taken would lose its former child here, so callers have to make sure that it
    // is free.
    m_children[fold(name.GetString())] = child;
    if (m_numbers) changeNumber(fold(name.GetString()), &Numbers::insert);
}

void KV_ChildNames::erase(const CString& name) {
    m_children.erase(fold(name.GetString()));
    if (m_numbers) changeNumber(fold(name.GetString()), &Numbers::erase);
}

void KV_ChildNames::changeNumber(const std::string& foldedName, void (Numbers::*change)(int)) const {
    std::string base;
    int number = 0, digits = 0;
    KV_LevelEntity::splitName(CString(foldedName).TrimRight().GetString(), base, number, digits);
    ((*m_numbers)[base].*change)(number);
}

CString KV_ChildNames::getNextUniqueName(const CString& wanted) const {
    if (!m_numbers) {
        m_numbers = std::make_unique<std::unordered_map<std::string, Numbers>>();
        for (const auto& [name, child] : m_children) changeNumber(name, &Numbers::insert);
    }
    std::string base;
    int number = 0, digits = 0;
    KV_LevelEntity::splitName(wanted.GetString(), base, number, digits);
    const Numbers& used = (*m_numbers)[fold(base)];
    // Jumps over whole rows of used numbers instead of trying each. If the name is taken all the
    // same, the search goes on behind that number.
    for (number = used.nextFree(number);; number = used.nextFree(number + 1)) {
        CString name(base);
        // The wanted name sets the width, two digits if it had none. The width is a minimum: 10
        // after one digit is still written in full.
        if (digits > 0 || number > 0) name.AppendFormat("%0*d", digits > 0 ? digits : 2, number);
        // A blank at the end or a tenth digit belongs to the base, so that a free number can give a taken
        // name.
        if (!find(name)) return name;
    }
}

// Joins the rows on both sides. With 1 to 2 and 4 to 5 in use, held as 1→3 and 4→6, inserting 3
// leaves the one row 1→6.
void KV_ChildNames::Numbers::insert(int number) {
    if (m_uses[number]++ > 0) return;
    int first = number, behind = number + 1;
    const auto next = m_runs.find(behind);
    if (next != m_runs.end()) {
        behind = next->second;
        m_runs.erase(next);
    }
    auto previous = m_runs.lower_bound(number);
    if (previous != m_runs.begin() && (--previous)->second == number) first = previous->first;
    m_runs[first] = behind;
}

// The reverse: taking 3 out of 1→6 leaves 1→3 and 4→6. A number that another name still uses
// stays.
void KV_ChildNames::Numbers::erase(int number) {
    const auto uses = m_uses.find(number);
    if (uses == m_uses.end() || --uses->second > 0) return;
    m_uses.erase(uses);
    const auto run = std::prev(m_runs.upper_bound(number));
    const int first = run->first, behind = run->second;
    m_runs.erase(run);
    if (first < number) m_runs[first] = number;
    if (number + 1 < behind) m_runs[number + 1] = behind;
}

int KV_ChildNames::Numbers::nextFree(int number) const {
    // The row that could hold the number is the last one that begins at or before it. In 1→6,
    // asking from 3 gives 6, while 0 and 8 are free themselves.
    const auto next = m_runs.upper_bound(number);
    return next == m_runs.begin() ? number : std::max(number, std::prev(next)->second);
}
