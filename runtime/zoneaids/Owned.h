#pragma once

#include "bedrock/Memory.h"

#include <memory>

// Objects of the engine core that a class of this library owns; counted, as all that the game makes.
struct X_Delete {
    template <class T> void operator()(T* object) const { R_delete(object); }
};
template <class T> using X_Owned = std::unique_ptr<T, X_Delete>;

template <class T, class... Arguments> X_Owned<T> X_own(Arguments&&... arguments) {
    return X_Owned<T>(R_new<T>(std::forward<Arguments>(arguments)...));
}
