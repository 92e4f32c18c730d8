/*
 * Turns a window style into one of Qt's button widgets and works with it as a QAbstractButton from
 * then on. createWidget picks the widget, attached makes its clicks BN_CLICKED commands, and the
 * BM_ messages end in the same GetCheck and SetCheck that callers use directly. Painting an
 * owner-drawn button goes the other way: Qt asks the widget, which calls DrawItem of its CButton.
 */
#include "platform/windows/Button.h"

#include "platform/windows/Convert.h"
#include "platform/windows/DC.h"

#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>
#include <QStyleOptionButton>

IMPLEMENT_DYNAMIC(CButton, CWnd)

// Looks like what its program paints.
class OwnerDrawnButton : public QPushButton {
public:
    using QPushButton::QPushButton;

protected:
    void paintEvent(QPaintEvent*) override {
        auto* const owner = dynamic_cast<CButton*>(CWnd::fromWidget(this));
        if (!owner) return;
        QPainter painter(this);
        CDC dc(painter);
        const UINT state = (isDown() ? ODS_SELECTED : 0) | (isEnabled() ? 0 : ODS_DISABLED) |
                           (isChecked() ? ODS_CHECKED : 0) | (hasFocus() ? ODS_FOCUS : 0);
        DRAWITEMSTRUCT item{0, state, &dc, fromQt(rect()), 0};
        owner->DrawItem(&item);
    }
};

class NameButton : public QPushButton {
public:
    explicit NameButton(QWidget* parent) : QPushButton(parent) {
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    }
    // No minimum width, so that a layout can make the button narrower than its text.
    QSize minimumSizeHint() const override { return {0, sizeHint().height()}; }

protected:
    void initStyleOption(QStyleOptionButton* option) const override {
        QPushButton::initStyleOption(option);
        // The style measures the room from the option, which the base class therefore has to fill
        // first.
        const QRect room = style()->subElementRect(QStyle::SE_PushButtonContents, option, this);
        option->text = fontMetrics().elidedText(text(), Qt::ElideMiddle, room.width());
    }
};

QWidget* CButton::createWidget(QWidget* parent, const CREATESTRUCT& create) {
    // The low four bits are a number, not flags: 0x1009 is kind 9, a radio button, with
    // BS_PUSHLIKE.
    const DWORD kind = create.style & 0xF;
    const bool isPushLike = create.style & BS_PUSHLIKE;
    if (kind == BS_AUTORADIOBUTTON && !isPushLike) return new QRadioButton(parent);
    if ((kind == BS_AUTOCHECKBOX || kind == BS_AUTO3STATE) && !isPushLike) {
        auto* const box = new QCheckBox(parent);
        box->setTristate(kind == BS_AUTO3STATE);
        return box;
    }
    auto* const button = kind == BS_OWNERDRAW       ? new OwnerDrawnButton(parent)
                         : (create.style & BS_NAME) ? new NameButton(parent)
                                                    : new QPushButton(parent);
    button->setCheckable(isPushLike);
    button->setAutoExclusive(kind == BS_AUTORADIOBUTTON);
    button->setAutoDefault(false); // a dialog without a default button would choose one
    button->setDefault(kind == BS_DEFPUSHBUTTON);
    return button;
}

void CButton::attached() {
    QObject::connect(button(), &QAbstractButton::clicked, link(), [this] { sendCommand(BN_CLICKED); });
}

// The cast is unchecked and relies on createWidget making nothing but kinds of QAbstractButton.
QAbstractButton* CButton::button() const { return static_cast<QAbstractButton*>(widget()); }

QString CButton::widgetText() const { return widget() ? button()->text() : QString(); }

void CButton::setWidgetText(const QString& text) {
    if (widget()) button()->setText(text);
}

int CButton::GetCheck() const {
    const auto* const box = qobject_cast<QCheckBox*>(widget());
    // Asked first, since isChecked() is also true for a partly checked box.
    if (box && box->checkState() == Qt::PartiallyChecked) return BST_INDETERMINATE;
    return widget() && button()->isChecked() ? BST_CHECKED : BST_UNCHECKED;
}

void CButton::SetCheck(int check) {
    if (!widget()) return;
    if (auto* box = qobject_cast<QCheckBox*>(widget()); box && check == BST_INDETERMINATE) {
        box->setCheckState(Qt::PartiallyChecked);
        return;
    }
    // A group of radio buttons may show none, which they would not let go of by themselves.
    const bool exclusive = button()->autoExclusive();
    // Off only while unchecking. When checking it stays on, so that the button checked before is
    // let go. setChecked does not emit clicked, so no BN_CLICKED is sent from here.
    button()->setAutoExclusive(exclusive && check);
    button()->setChecked(check);
    button()->setAutoExclusive(exclusive);
}

LRESULT CButton::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case BM_GETCHECK:
        return GetCheck();
    case BM_SETCHECK:
        SetCheck(static_cast<int>(wParam));
        return 0;
    }
    return CWnd::DefWindowProc(message, wParam, lParam);
}
