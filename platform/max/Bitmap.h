#pragma once

#include "platform/max/Animatable.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

// Pictures from files. A sequence is a text file "*.ifl" that names its frames, a line each, from its own
// folder.
namespace max {

// Names a picture, and which of its frames is wanted.
class BitmapInfo {
public:
    const char* Name() const { return m_name.c_str(); }
    void SetName(const char* name) { m_name = name; }
    std::string Filename() const; // without the folder
    const char* Device() const { return m_device.c_str(); }
    void SetDevice(const char* device) { m_device = device; }

    int FirstFrame() const { return m_firstFrame; }
    int LastFrame() const { return m_lastFrame; }
    int CurrentFrame() const { return m_currentFrame; }
    void SetFirstFrame(int frame) { m_firstFrame = frame; }
    void SetLastFrame(int frame) { m_lastFrame = frame; }
    void SetCurrentFrame(int frame) { m_currentFrame = frame; }

    IOResult Save(ISave* file) const;
    IOResult Load(ILoad* file);

private:
    std::string m_name, m_device;
    int m_firstFrame = 0, m_lastFrame = 0, m_currentFrame = 0;
};

enum BMMRES { BMMRES_SUCCESS = 0, BMMRES_FILENOTFOUND = 4, BMMRES_BADFILE = 5 };
inline constexpr int BMM_FILTER_NONE = 0, BMM_FILTER_SUM = 2, BMM_FILTER_PYRAMID = 3;

struct BMM_Color_64 {
    WORD r = 0, g = 0, b = 0, a = 0;

    bool operator==(const BMM_Color_64&) const = default;
};

class Bitmap;

// Hears when the file behind a picture has changed.
class BitmapNotify {
public:
    virtual ~BitmapNotify() = default;
    virtual int Changed(unsigned flags) = 0;
};

class Bitmap {
public:
    int Width() const { return m_width; }
    int Height() const { return m_height; }
    // The frame that it shows: the file with its folder.
    const BitmapInfo& Storage() const { return m_storage; }

    bool GetPixels(int x, int y, int count, BMM_Color_64* pixels) const; // rows from the top

    void SetFilter(int type) { m_filter = type; }
    // What lies around a place of the unit square, whose origin is the top left corner.
    void GetFiltered(float u, float v, float du, float dv, BMM_Color_64* color) const;

    void SetNotify(BitmapNotify* notify) { m_notify = notify; }
    BMMRES GoTo(const BitmapInfo* info); // another frame
    void DeleteThis() { delete this; }

private:
    friend class BitmapManager;

    BMMRES read(const BitmapInfo& info);

    int m_width = 0, m_height = 0;
    std::vector<BMM_Color_64> m_pixels;
    BitmapInfo m_source, m_storage;
    int m_filter = BMM_FILTER_PYRAMID;
    BitmapNotify* m_notify = nullptr;
};

class BitmapManager {
public:
    // The frames that a file has.
    BMMRES GetImageInfo(BitmapInfo* info);
    // Null when it cannot be read. The caller ends the picture with DeleteThis.
    Bitmap* Load(BitmapInfo* info, BMMRES* status = nullptr);
    BMMRES LoadInto(BitmapInfo* info, Bitmap** bitmap, bool forceReload);

    // Asks the user for a picture; false when there was none chosen. It begins where the last one lies, or
    // else in the current folder.
    bool SelectFileInput(BitmapInfo* info, HWND parent, const char* title);

    // In silent mode nothing is said about pictures that cannot be read.
    bool SetSilentMode(bool silent) { return std::exchange(m_isSilent, silent); }

private:
    bool m_isSilent = false;
    std::string m_lastFolder; // from which a picture was chosen
};
extern BitmapManager* const TheManager;

// The part of a name behind its folder.
std::string SplitPathFile(std::string_view name);

} // namespace max
