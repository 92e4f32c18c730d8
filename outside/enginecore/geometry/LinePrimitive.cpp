/*
 * Wraps a line buffer of the driver's own kind, and duplicates by letting the given driver make an
 * empty primitive and then copying the lines into its buffer.
 */
#include "outside/enginecore/geometry/LinePrimitive.h"

#include "outside/enginecore/driver/CPUDriver.h"

P_LinePrimitive::P_LinePrimitive(P_CPUDriver* driver)
    : P_Primitive(driver), m_lines(driver->createLineBuffer()) {}

// The format stays empty because line buffers ignore it.
void P_LinePrimitive::allocate(unsigned lines) { m_lines->construct(lines, {}); }

std::unique_ptr<P_Primitive> P_LinePrimitive::createDuplicate(P_CPUDriver* driver) const {
    std::unique_ptr<P_LinePrimitive> copy = driver->createLinePrimitive();
    copy->duplicate(*this);
    return copy;
}

void P_LinePrimitive::duplicate(const P_LinePrimitive& other) { m_lines->copyFrom(*other.m_lines); }
