/*
 * Turns clicks on two arrows, and the Up and Down keys in the field beside them, into changes of a
 * number. Either way SpinArrows::step picks how much to count, CSpinButtonCtrl::step announces it
 * with UDN_DELTAPOS, and SetPos clamps and stores the result. Range, position, steps and field
 * live in the widget, so the control's methods do nothing useful until it exists.
 */
#include "platform/windows/SpinButtonCtrl.h"

#include "platform/windows/Convert.h"

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QPointer>
#include <QToolButton>
#include <QVBoxLayout>
#include <algorithm>
#include <string>
#include <vector>

IMPLEMENT_DYNAMIC(CSpinButtonCtrl, CWnd)

class SpinArrows : public QWidget {
public:
    explicit SpinArrows(QWidget* parent) : QWidget(parent) {
        auto* const layout = new QVBoxLayout(this);
        layout->setContentsMargins({});
        layout->setSpacing(0);
        for (const int direction : {1, -1}) {
            auto* const arrow = new QToolButton(this);
            arrow->setArrowType(direction > 0 ? Qt::UpArrow : Qt::DownArrow);
            arrow->setAutoRepeat(true);
            arrow->setFocusPolicy(Qt::NoFocus);
            arrow->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
            layout->addWidget(arrow);
            // Auto-repeat emits released, clicked and pressed again and again while the button
            // stays down. The clock therefore starts only if it is not running, and stops only
            // when the arrow is really up.
            connect(arrow, &QToolButton::pressed, this, [this] {
                if (!m_held.isValid()) m_held.start();
            });
            connect(arrow, &QToolButton::clicked, this, [this, direction] { step(direction); });
            connect(arrow, &QToolButton::released, this, [this, arrow] {
                if (!arrow->isDown()) m_held.invalidate();
            });
        }
        setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Ignored);
    }
    QSize sizeHint() const override { return {fontMetrics().height(), 0}; }

    CSpinButtonCtrl* control() const { return dynamic_cast<CSpinButtonCtrl*>(CWnd::fromWidget(this)); }

    void setBuddy(QWidget* widget) {
        if (buddy) buddy->removeEventFilter(this);
        buddy = widget;
        if (buddy) buddy->installEventFilter(this);
    }

    // The last entry whose time has come wins, so the list has to ascend: with {0,1}, {2,5},
    // {5,20}, an arrow held for 3 seconds counts 5. Without a list it counts 1.
    void step(int direction) {
        UINT count = 1;
        const qint64 seconds = m_held.isValid() ? m_held.elapsed() / 1000 : 0;
        for (const UDACCEL& acceleration : accelerations)
            if (acceleration.nSec <= seconds) count = acceleration.nInc;
        if (CSpinButtonCtrl* spin = control()) spin->step(direction * static_cast<int>(count));
    }

    QPointer<QWidget> buddy;
    int lower = 0, upper = 100, position = 0;
    std::vector<UDACCEL> accelerations;

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        // Keys other than the two arrows go on to the field; those two are consumed, so the field
        // never sees them.
        if (event->type() != QEvent::KeyPress || !isEnabled()) return false;
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (key != Qt::Key_Up && key != Qt::Key_Down) return false;
        step(key == Qt::Key_Up ? 1 : -1);
        return true;
    }

private:
    QElapsedTimer m_held;
};

static SpinArrows* arrows(const CSpinButtonCtrl* spin) { return static_cast<SpinArrows*>(spin->widget()); }

QWidget* CSpinButtonCtrl::createWidget(QWidget* parent, const CREATESTRUCT&) {
    return new SpinArrows(parent);
}

CWnd* CSpinButtonCtrl::GetBuddy() const { return widget() ? fromWidget(arrows(this)->buddy) : nullptr; }

CWnd* CSpinButtonCtrl::SetBuddy(CWnd* buddy) {
    CWnd* const old = GetBuddy();
    if (widget()) arrows(this)->setBuddy(buddy ? buddy->widget() : nullptr);
    return old;
}

void CSpinButtonCtrl::SetRange(int lower, int upper) {
    if (!widget()) return;
    arrows(this)->lower = lower;
    arrows(this)->upper = upper;
}

int CSpinButtonCtrl::GetPos() const {
    if (!widget()) return 0;
    const SpinArrows& spin = *arrows(this);
    CString text;
    if (const CWnd* buddy = GetStyle() & UDS_SETBUDDYINT ? GetBuddy() : nullptr) buddy->GetWindowText(text);
    bool isNumber = false;
    const int number = toQt(text).toInt(&isNumber);
    // Text that is no number, or no text at all, yields the stored position; in a range of 0 to
    // 100, "250" yields 100. The inner max keeps the bounds in the order that clamp requires.
    return isNumber ? std::clamp(number, spin.lower, std::max(spin.lower, spin.upper)) : spin.position;
}

int CSpinButtonCtrl::SetPos(int position) {
    if (!widget()) return 0;
    const int old = GetPos();
    SpinArrows& spin = *arrows(this);
    spin.position = std::clamp(position, spin.lower, std::max(spin.lower, spin.upper));
    if (GetStyle() & UDS_SETBUDDYINT)
        if (CWnd* buddy = GetBuddy()) buddy->SetWindowText(std::to_string(spin.position).c_str());
    return old;
}

BOOL CSpinButtonCtrl::SetAccel(int count, const UDACCEL* steps) {
    if (!widget()) return FALSE;
    arrows(this)->accelerations.assign(steps, steps + count);
    return TRUE;
}

void CSpinButtonCtrl::step(int delta) {
    NMUPDOWN change{{}, GetPos(), delta};
    // Taken beforehand, because the handler may destroy this control; then no member may be
    // touched.
    const HWND self = GetSafeHwnd();
    if (sendNotify(change.hdr, static_cast<int>(UDN_DELTAPOS)) || !IsWindow(self)) return;
    // At 98 with a step of 5 this asks for 103, and SetPos stores 100 if that is the upper end.
    SetPos(change.iPos + change.iDelta);
}
