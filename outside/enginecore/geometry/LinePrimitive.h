/*
 * Joins a primitive with the one line buffer that it owns from construction on.
 */
#pragma once

#include "outside/enginecore/geometry/LineBuffer.h"
#include "outside/enginecore/geometry/Primitive.h"

// Lines, as many as the buffer counts as used.
class P_LinePrimitive : public P_Primitive {
public:
    explicit P_LinePrimitive(P_CPUDriver* driver);
    std::unique_ptr<P_Primitive> createDuplicate(P_CPUDriver* driver) const override;

    void allocate(unsigned lines);
    P_LineBuffer& getLineBuffer() { return *m_lines; }
    const P_LineBuffer& getLineBuffer() const { return *m_lines; }
    // Lets the lines count towards the bounds of their object, which the null of the base would
    // prevent.
    P_Buffer* getPlaces() override { return m_lines.get(); }

protected:
    void duplicate(const P_LinePrimitive& other);

private:
    // Filled anew but never replaced, so references to it last as long as the primitive.
    std::unique_ptr<P_LineBuffer> m_lines;
};
