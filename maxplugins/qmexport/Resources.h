#pragma once

#include "platform/windows/Resource.h"

// The plug-in's dialogs have numbers of its own. Whatever is called from outside and shows them says first:
//
//     AFX_MANAGE_STATE(&qmExportModule);
extern const AFX_MODULE_STATE qmExportModule;

enum DialogId : unsigned { AboutDialog = 129, ExportDialog = 130, ExportInfoDialog = 131 };

const char* buildDate(); // "Mar 31 2003"
