#pragma once

#include "runtime/zonestore/ObjectContainer.h"

// A container that makes its elements in an array.
template <class Keyed> class X_LevelDBArrayContainer : public Keyed {
public:
    using typename Keyed::Element;

    ~X_LevelDBArrayContainer() override { Keyed::destruct(); }

protected:
    void* allocate(int count, int& elementSize, Element*& array) override {
        elementSize = sizeof(Element);
        array = count > 0 ? R_newArray<Element>(std::size_t(count)) : nullptr;
        for (int i = 0; i < count; ++i) adopt(array[i]);
        return array;
    }
    void free(void* block) override { R_deleteArray(static_cast<Element*>(block)); }

    // Gives a new element what it needs of its container.
    virtual void adopt(Element&) {}
};

// One that belongs to a level, which it tells its elements.
template <class Keyed> class X_LevelDBLevelContainer : public X_LevelDBArrayContainer<Keyed>,
                                                       public X_LevelDBLevelPointerImplementation {
public:
    explicit X_LevelDBLevelContainer(X_LevelDBLevel* level) : X_LevelDBLevelPointerImplementation(level) {}

protected:
    void adopt(typename Keyed::Element& element) override {
        if constexpr (requires { element.setLevel(getLevel()); }) element.setLevel(getLevel());
    }
};
