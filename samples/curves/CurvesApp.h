#pragma once

#include "curvelib/GraphEdit.h"
#include "platform/windows/App.h"

#include <vector>

// Opens a few curves, each in its window, to try the graph editor. Nothing is saved.
class CurvesApp : public CWinApp {
public:
    CurvesApp();

    BOOL InitInstance() override;

    std::vector<T_GraphEdit> curves;
};
