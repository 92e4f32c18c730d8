/*
 * Moves an element's gravity, air resistance and two resistance choices between the page and its
 * PSE_Element, after the base view has exchanged its own fields.
 */
#include "particles/sparkedit/pages/ElementFormView.h"

#include "particles/sparkedit/model/Element.h"
#include "particles/sparkedit/pages/Fields.h"

IMPLEMENT_DYNAMIC(CElementFormView, CBaseFormView)

enum { gravity = 1001, airConstant = 1003, byVelocity = 1029, bySize = 1032 };

void CElementFormView::fillLists() {
    // An entry's position is the number stored: 0 is Linear here, but None in the next list.
    fields::fillList(*this, byVelocity, {"Linear", "Quadratic", "Cubic"});
    fields::fillList(*this, bySize, {"None", "Linear", "Quadratic"});
}

void CElementFormView::DoDataExchange(CDataExchange* dx) {
    CBaseFormView::DoDataExchange(dx);
    auto& element = values<PSE_Element>();
    fields::exchange(dx, gravity, element.gravityMultiplier, -100, 100);
    fields::exchangeChoice(dx, byVelocity, element.resistanceByVelocity);
    fields::exchangeChoice(dx, bySize, element.resistanceBySize);
    fields::exchange(dx, airConstant, element.airResistance, -100, 100);
}
