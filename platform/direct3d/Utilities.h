#pragma once

#include "platform/direct3d/Device.h"

#include <string>

// The helpers around a device: error texts, the shader assembler, loading and filtering of pictures.

// A sentence for a result; "n/a" for one that is not known. Where the library knows more than the code says,
// such as what OpenGL objected to, the sentence tells. Valid until the next call on the same thread.
const char* DXGetErrorDescription9(HRESULT result);

class ID3DXBuffer final : public direct3d::Object {
public:
    explicit ID3DXBuffer(std::string bytes) : m_bytes(std::move(bytes)) {}

    void* GetBufferPointer() { return m_bytes.data(); }
    DWORD GetBufferSize() const { return static_cast<DWORD>(m_bytes.size()); }

private:
    std::string m_bytes;
};

struct D3DXMACRO {
    const char* Name;
    const char* Definition;
};

// Versions vs.1.0, vs.1.1, vs.2.0, ps.1.0 to ps.1.3 and ps.2.0, with #define, #ifdef and the like. Defines
// end with a null name and may be null. On failure errors holds lines "(line): text", ended by a zero byte;
// either output may be null. The shader's bytes are for CreateVertexShader and CreatePixelShader of this
// library only.
//
// Shaders run straight on: vs.2.0 has no branches, loops and calls here, nor the constants for them (if, rep,
// call, defb, defi).
HRESULT D3DXAssembleShader(const char* source, UINT length, const D3DXMACRO* defines, DWORD flags,
                           ID3DXBuffer** shader, ID3DXBuffer** errors);

inline constexpr DWORD D3DX_DEFAULT = 0xFFFFFFFF;

enum D3DXFILTER : DWORD {
    D3DX_FILTER_NONE = 1, // no scaling: what lies outside stays as it is
    D3DX_FILTER_POINT = 2,
    D3DX_FILTER_LINEAR = 3,
    D3DX_FILTER_TRIANGLE = 4,
    D3DX_FILTER_BOX = 5,
};

// Convert between any two formats of Format.h but the depth, index and palette formats. A null rectangle
// stands for the whole picture; of source memory it must be given.
HRESULT D3DXLoadSurfaceFromMemory(IDirect3DSurface9* target, const RECT* targetPart, const void* source,
                                  D3DFORMAT sourceFormat, UINT sourcePitch, const RECT* sourcePart,
                                  DWORD filter);
HRESULT D3DXLoadSurfaceFromSurface(IDirect3DSurface9* target, const RECT* targetPart,
                                   IDirect3DSurface9* source, const RECT* sourcePart, DWORD filter);

// Fills the levels below the first from it.
HRESULT D3DXFilterTexture(IDirect3DBaseTexture9* texture, DWORD filter);

// DDS, JPEG, PNG, TGA and BMP. D3DX_DEFAULT takes the size from the file and all levels down to 1 x 1,
// D3DFMT_UNKNOWN the format that loses nothing. Levels that the file lacks are filtered; a mip filter of
// D3DX_FILTER_NONE leaves them empty. A cube map comes from a DDS file that holds one.
HRESULT D3DXCreateTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* file, UINT size, UINT width,
                                            UINT height, UINT levels, DWORD usage, D3DFORMAT format,
                                            D3DPOOL pool, DWORD filter, DWORD mipFilter,
                                            IDirect3DTexture9** texture);
HRESULT D3DXCreateCubeTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* file, UINT size,
                                                UINT edge, UINT levels, DWORD usage, D3DFORMAT format,
                                                D3DPOOL pool, DWORD filter, DWORD mipFilter,
                                                IDirect3DCubeTexture9** texture);
