#pragma once

#include "platform/max/Node.h"

namespace max {

enum DirectoryCode { APP_PLUGCFG_DIR = 9 };

// The modelling program as its plug-ins see it, with the open scene. A program derives from it to show the
// progress of what they do and to cancel it.
class Interface {
public:
    virtual ~Interface() = default;

    INode root;
    Interval animRange{0, 100 * 160};
    Point3 ambient, background; // each channel from 0 to 1
    std::string plugCfgDir;

    INode* GetRootNode() { return &root; }
    Interval GetAnimRange() const { return animRange; }
    const char* GetDir(int code) const { return code == APP_PLUGCFG_DIR ? plugCfgDir.c_str() : ""; }
    Point3 GetAmbient(TimeValue, Interval&) const { return ambient; }
    Point3 GetBackGround(TimeValue, Interval&) const { return background; }

    virtual bool ProgressStart(const char* /*title*/, bool /*showsBar*/) { return true; }
    virtual void ProgressUpdate(int /*percent*/, bool /*showsPercent*/, const char* /*title*/) {}
    virtual void ProgressEnd() {}
    virtual bool GetCancel() { return false; }
};

class ExpInterface;

class SceneExport {
public:
    virtual ~SceneExport() = default;

    virtual int ExtCount() = 0;
    virtual const char* Ext(int n) = 0;
    virtual const char* LongDesc() = 0;
    virtual const char* ShortDesc() = 0;
    virtual const char* AuthorName() = 0;
    virtual const char* CopyrightMessage() = 0;
    virtual const char* OtherMessage1() = 0;
    virtual const char* OtherMessage2() = 0;
    virtual unsigned Version() = 0; // 100 times the number that people read
    virtual void ShowAbout(HWND parent) = 0;
    virtual int DoExport(const char* name, ExpInterface* ei, Interface* ip, BOOL suppressPrompts = FALSE,
                         DWORD options = 0) = 0; // 0 when it failed
    virtual BOOL SupportsOptions(int, DWORD) { return FALSE; }
};

// "C:\models\hero.qm2" into "C:\models\", "hero" and ".qm2".
void BMMSplitFilename(std::string_view name, std::string* path, std::string* file, std::string* extension);

} // namespace max
