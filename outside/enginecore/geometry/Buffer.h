#pragma once

#include "outside/enginecore/driver/Registered.h"
#include "outside/enginecore/geometry/VertexFormat.h"

// Elements of a mesh, lines or particles. The buffer holds them in arrays; a driver derives its own kind,
// which adds a copy in the device and fills it when the arrays have changed.
class P_Buffer : private P_Registered<P_Buffer> {
public:
    P_Buffer() = default;
    P_Buffer(const P_Buffer&) = delete;
    P_Buffer& operator=(const P_Buffer&) = delete;
    virtual ~P_Buffer() = default;

    virtual bool isConstructed() const { return m_constructed; }
    void construct(unsigned count,
                   const P_VertexFormat& format);              // elements start as zeros, none of them used
    void resize(unsigned count, const P_VertexFormat& format); // keeps the elements that fit
    void destruct();
    void copyFrom(const P_Buffer& other); // one of the same kind

    unsigned getMaximumCount() const { return m_maximumCount; }
    unsigned getUsedCount() const { return m_usedCount; }
    void setUsedCount(unsigned count) {
        if (m_usedCount != count) tellOfChange();
        m_usedCount = count;
    }
    const P_VertexFormat& getFormat() const { return m_format; }

    // Around reading and writing. Arrays need it for nothing; buffers that lie in the device do.
    void lock() { internalLock(); }
    void unlock() { internalUnlock(); }

    // --- the copy in the device
    // Brings it up to date for being drawn with this usage.
    void validateDeviceDependent(bool software, bool nPatches);
    void invalidateDeviceDependent() {
        deallocDeviceDependent();
        m_lastUse = 0;
    }
    virtual bool isDeviceDependentValidated() const { return true; }
    // Every setter marks the buffer; the driver clears the mark when it has filled its copy.
    bool isChanged() const { return m_changed; }
    void setChanged(bool changed) {
        m_changed = changed;
        if (changed) tellOfChange();
    }
    // Becomes true with each change of the elements, for whoever works something out from them.
    void setWatcher(bool* changed) { m_watcher = changed; }
    // Grows from one validation to the next; 0 without a copy.
    std::uint64_t getLastUse() const { return m_lastUse; }
    // All that was validated so far has been drawn, and the device may have the memory for something else.
    static void finishUses() { sm_finishedUse = sm_lastUse; }
    static std::uint64_t getFinishedUse() { return sm_finishedUse; }

    static P_Buffer* getFirstBuffer() { return getFirst(); }
    P_Buffer* getNextBuffer() const { return getNext(); }

protected:
    virtual void alloc(unsigned count, const P_VertexFormat& format) = 0;
    virtual void realloc(unsigned count, const P_VertexFormat& format, unsigned kept) = 0;
    virtual void dealloc() = 0;
    virtual void copy(const P_Buffer& other, unsigned count) = 0;
    virtual void internalLock() {}
    virtual void internalUnlock() {}
    virtual void allocDeviceDependent() {}
    virtual void deallocDeviceDependent() {}

    P_VertexFormat m_format;
    unsigned m_maximumCount = 0, m_usedCount = 0;

private:
    friend P_Registered<P_Buffer>;

    void releaseElements();
    void tellOfChange() {
        if (m_watcher) *m_watcher = true;
    }

    static inline std::uint64_t sm_lastUse = 0, sm_finishedUse = 0;

    std::uint64_t m_lastUse = 0;
    bool* m_watcher = nullptr;
    bool m_constructed = false, m_changed = true;
};

// Buffers that lie in the device alone. Drivers derive theirs from them.
class P_DDVertexBuffer : public P_Buffer {};
class P_DDIndexBuffer : public P_Buffer {};
