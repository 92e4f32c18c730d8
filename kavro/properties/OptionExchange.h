#pragma once

#include "kavro/properties/PropertyCtrl.h"

struct G_Color;

// Connects properties with the rows of a sheet, so that a sheet says only once which belongs to which:
// filling shows the property, applying sets it to what the user has edited and else leaves it alone. Rows
// that the list does not have are passed over.
class KV_OptionExchange {
public:
    enum Direction { Fill, Apply };
    KV_OptionExchange(MFC_PropertyCtrl& list, Direction direction) : m_list(list), m_direction(direction) {}

    void exchange(int id, bool& value, const MFC_OptionCheckCtrl::Callback& changed = nullptr);
    void exchange(int id, int& value, int min, int max);
    void exchange(int id, unsigned& value, int min, int max);
    void exchange(int id, double& value, double min, double max);
    void exchange(int id, float& value, double min, double max);
    void exchange(int id, CString& text);
    void exchange(int id, CString& text, const std::vector<CString>& choices);
    void exchangeFolder(int id, CString& path);
    void exchangeColor(int id, COLORREF& color);
    void exchangeColor(int id, G_Color& color);

    bool isEdited(int id) const { return m_direction == Apply && m_list.isEdited(id); }

protected:
    bool isFilled(int id) const { return m_direction == Fill && m_list.hasRow(id); }

    MFC_PropertyCtrl& m_list;
    Direction m_direction;
};
