/*
 * Accepts a typed timer length when it lies above zero and is still finite as a float, and
 * otherwise supplies the error text.
 */
#pragma once

#include "kavro/framework/TextDialogs.h"
#include "platform/windows/DataExchange.h"

#include <cmath>

class MFC_TimerLengthValidator : public MFC_TextInputValidator {
public:
    bool validate(const std::string& text, std::string& error) override {
        const double length = typedNumber(text.c_str());
        /* 1e39 is above zero as a double but infinite as a float, so it is refused; NaN already
           fails the comparison. */
        if (length > 0 && std::isfinite(static_cast<float>(length))) return true;
        error = "Timer length cannot be <= 0!";
        return false;
    }
};
