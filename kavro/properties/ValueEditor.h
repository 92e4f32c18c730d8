#pragma once

#include "kavro/properties/OptionEditor.h"
#include "kavro/properties/OptionValue.h"

#include <utility>

// A control that edits a value of one kind.
template <class T, class Control> class KV_ValueEditor : public Control, public KV_OptionValue<T> {
public:
    using Control::Control;

    bool isEdited() const override { return KV_OptionValue<T>::isEdited(); }
    void forget() override { KV_OptionValue<T>::forget(); }

protected:
    T shown() const { // some value, also when there is none for all
        T value{};
        this->get(value);
        return value;
    }
};
