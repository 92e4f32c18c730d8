/*
 * Formats vectors as strings and prints matrices to the verbose output.
 */
#include "bedrock/System.h"
#include "outside/maths/Matrix3.h"
#include "platform/mfc/String.h"

#include <cstring>

// The format is applied to one component at a time, as a double: "%.1f" turns 1, 2, 3 into "(1.0,
// 2.0, 3.0)".
template <class T> CString M_Vector3Template<T>::toString(const char* format) const {
    CString text("(");
    for (int i = 0; i < 3; ++i) {
        if (i > 0) text += ", ";
        text.AppendFormat(format, double((*this)[i]));
    }
    return text + ")";
}

template <class T> void M_Matrix3Template<T>::print(const char* name) const {
    // Room for the name and " = ", so the rows line up: "rot" gives 6. The name stands before the
    // middle row.
    const int margin = name ? int(std::strlen(name)) + 3 : 0;
    for (int row = 0; row < 3; ++row) {
        if (name && row == 1)
            Sys->verbose("%s = ", name);
        else if (name)
            Sys->verbose("%*s", margin, "");
        Sys->verbose("(%7.3f %7.3f %7.3f)\n", float(rows[row].x), float(rows[row].y), float(rows[row].z));
    }
}

// The templates are defined in this source file, so another element type needs its own lines here
// to link.
template CString M_Vector3Template<float>::toString(const char*) const;
template CString M_Vector3d::toString(const char*) const;
template void M_Matrix3Template<float>::print(const char*) const;
template void M_Matrix3d::print(const char*) const;
