#pragma once

#include "kavro/framework/Command.h"
#include "platform/windows/Dialog.h"

// Asks how often the texture repeats on the polygon under the mouse.
class KV_TileTextureCommand : public KV_Command {
public:
    explicit KV_TileTextureCommand(bool focusU)
        : KV_Command("Tile Texture Numerically", "Type how often the texture repeats"), m_focusU(focusU) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_focusU;
};

// Gives the chosen material the repeats of the polygon under the mouse, for all that it is put on next.
class KV_GetTilingFromPolygonCommand : public KV_Command {
public:
    KV_GetTilingFromPolygonCommand()
        : KV_Command("Get Tiling", "Give the chosen material the scale of the polygon's texture") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Each repeat in metres, and how many fit over the polygon: a change of the one changes the other. While the
// aspect ratio is locked, both axes change together.
class MFC_ScaleTextureDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    struct Axis {
        double extent = 0; // of the polygon
        double metres = 0, tiles = 0;
        bool changed = false;
    };

    MFC_ScaleTextureDlg(double uMetres, double vMetres, double uExtent, double vExtent, bool focusU);
    const Axis& getU() const { return m_axes[0]; }
    const Axis& getV() const { return m_axes[1]; }
    bool isMaterialDefault() const { return m_materialDefault; }

    static void addTemplate(); // for the start of the program

protected:
    BOOL OnInitDialog() override;
    void DoDataExchange(CDataExchange* dx) override;
    void onLock();
    void onUMetres() { onMetres(0); }
    void onVMetres() { onMetres(1); }
    void onUTiles() { onTiles(0); }
    void onVTiles() { onTiles(1); }

private:
    void onMetres(int axis);
    void onTiles(int axis);
    bool readField(int id, double& value) const; // false while there is no number
    void setMetres(int axis, double metres);
    void showAll(int exceptField);

    static bool s_locked; // for as long as the program runs

    Axis m_axes[2];
    double m_ratio; // of the metres along U to those along V
    bool m_focusU, m_materialDefault = false, m_writing = false;
};
