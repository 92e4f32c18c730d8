#pragma once

#include "outside/maths/Vector3.h"
#include "platform/windows/DataExchange.h"

#include <initializer_list>

// What the pages of the editor exchange with their controls. A value that a control cannot show, from a file,
// stays as it is until the user chooses another.
namespace fields {

void exchange(CDataExchange* dx, int id, float& value, float low, float high);
void exchange(CDataExchange* dx, int id, int& value, int low, int high);
void exchange(CDataExchange* dx, int id, std::uint32_t& value, std::uint32_t low, std::uint32_t high);
void exchange(CDataExchange* dx, const int (&ids)[3], M_Vector3& vector, float low, float high);
void exchangeCheck(CDataExchange* dx, int id, int& flag);
void exchangeBit(CDataExchange* dx, int id, std::uint32_t& flags, std::uint32_t bit);
void exchangeChoice(CDataExchange* dx, int id, int& index);
template <class Choice> void exchangeChoice(CDataExchange* dx, int id, Choice& choice) {
    int index = int(choice);
    exchangeChoice(dx, id, index);
    choice = Choice(index);
}

void fillList(CWnd& page, int id, std::initializer_list<const char*> entries);
int getChoice(const CWnd& page, int id); // -1 when nothing is chosen
void enable(const CWnd& page, std::initializer_list<int> ids, bool on);

} // namespace fields
