/*
 * Turns the text of a dialog into a tree of columns, rows and items once, and makes controls from
 * that tree for each host it is given. The constructor runs a Parser over the text, which reads
 * one token ahead and throws at the first thing it does not understand. Later build takes one of
 * two ways: a template with a size goes through place, which scales fixed coordinates, and one
 * without goes through arrange, which nests layouts and calls itself through make for groups. Both
 * ways carry `last`, the control made before, through the calls, so that labels and spins find
 * their partners.
 */
#include "platform/windows/DialogTemplate.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/Text.h"
#include "platform/windows/Button.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Edit.h"
#include "platform/windows/ListBox.h"
#include "platform/windows/ListCtrl.h"
#include "platform/windows/RichEditCtrl.h"
#include "platform/windows/SpinButtonCtrl.h"
#include "platform/windows/Static.h"
#include "platform/windows/TreeCtrl.h"
#include "platform/windows/WindowEvents.h"

#include <QDialogButtonBox>
#include <QEvent>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <algorithm>
#include <charconv>
#include <functional>
#include <set>
#include <stdexcept>

// -------------------------------------------------------------------------------------------- what there is

struct DialogTemplate::Kind {
    // The word in the template text, compared exactly and with its case.
    const char* name;
    // What a control has before the styles of its line are added. It also tells the button kinds
    // apart, which share one make function.
    DWORD style;
    CWnd* (*make)(); // null for groups, which are no window of their own
};

// Each control class gets a function with an address of its own, so a comparison of `make` also
// tells which class a kind stands for. isPushButton and arrange rely on that.
template <class Control> static CWnd* makeControl() { return new Control; }

// The order is free, since block searches by name. A kind with a null `make` may hold a block in
// braces, and the others may not.
const DialogTemplate::Kind DialogTemplate::kinds[] = {
    {"LTEXT", SS_LEFT, makeControl<CStatic>},
    {"CTEXT", SS_CENTER, makeControl<CStatic>},
    {"RTEXT", SS_RIGHT, makeControl<CStatic>},
    {"EDITTEXT", WS_TABSTOP | ES_AUTOHSCROLL, makeControl<CEdit>},
    {"PUSHBUTTON", WS_TABSTOP | BS_PUSHBUTTON, makeControl<CButton>},
    {"DEFPUSHBUTTON", WS_TABSTOP | BS_DEFPUSHBUTTON, makeControl<CButton>},
    {"CHECKBOX", WS_TABSTOP | BS_AUTOCHECKBOX, makeControl<CButton>},
    {"RADIOBUTTON", WS_TABSTOP | BS_AUTORADIOBUTTON, makeControl<CButton>},
    {"GROUPBOX", 0, nullptr},
    {"COMBOBOX", WS_TABSTOP, makeControl<CComboBox>},
    {"LISTBOX", WS_TABSTOP, makeControl<CListBox>},
    {"LISTVIEW", WS_TABSTOP, makeControl<CListCtrl>},
    {"TREEVIEW", WS_TABSTOP, makeControl<CTreeCtrl>},
    {"RICHEDIT", WS_TABSTOP | ES_MULTILINE, makeControl<CRichEditCtrl>},
    {"SPIN", UDS_SETBUDDYINT, makeControl<CSpinButtonCtrl>},
};

// The name in the text is the spelling of the constant, so the two cannot drift apart.
#define STYLE(name)                                                                                          \
    { #name, name }
static constexpr std::pair<std::string_view, DWORD> styles[] = {
    STYLE(WS_BORDER),          STYLE(WS_CHILD),          STYLE(WS_DISABLED),       STYLE(WS_THICKFRAME),
    STYLE(WS_VSCROLL),         STYLE(BS_AUTO3STATE),     STYLE(BS_OWNERDRAW),      STYLE(BS_PUSHLIKE),
    STYLE(CBS_DROPDOWN),       STYLE(CBS_DROPDOWNLIST),  STYLE(ES_MULTILINE),      STYLE(ES_READONLY),
    STYLE(ES_WANTRETURN),      STYLE(LBS_SORT),          STYLE(LVS_EDITLABELS),    STYLE(LVS_NOCOLUMNHEADER),
    STYLE(LVS_OWNERDRAWFIXED), STYLE(LVS_REPORT),        STYLE(LVS_SHOWSELALWAYS), STYLE(LVS_SINGLESEL),
    STYLE(LVS_SORTASCENDING),  STYLE(SS_ETCHEDHORZ),     STYLE(TVS_EDITLABELS),    STYLE(TVS_HASBUTTONS),
    STYLE(TVS_HASLINES),       STYLE(TVS_SHOWSELALWAYS), STYLE(BS_NAME),
};
#undef STYLE

// ------------------------------------------------------------------------------------------------- reading

class DialogTemplate::Parser {
public:
    // The first token is read here, because every reading method expects the current one in
    // m_token already.
    explicit Parser(std::string_view text) : m_rest(text) { next(); }

    void parse(DialogTemplate& dialog) {
        while (m_token == Token::LineEnd) next();
        // A token that is no word or number leaves m_word empty, so this also turns down a text
        // that starts with a bracket or a quote.
        if (m_word != "DIALOG") fail("DIALOG expected");
        const Item item = arguments(nullptr);
        dialog.m_caption = item.text;
        dialog.m_style = item.style;
        // The line of the dialog goes through the same reader as a control, so its numbers land in
        // odd fields: of 295, 159 the width is taken for the id and the height for the first
        // number of the place.
        dialog.m_size = {static_cast<int>(item.id), item.place.left};
        dialog.m_columns = block();
        // block stops at a closing bracket without taking it. At this level no group is open that
        // it could belong to.
        if (m_token != Token::End) fail("too many closing brackets");
    }

private:
    enum class Token { Word, Number, Text, Open, Close, Semicolon, LineEnd, End };

    [[noreturn]] void fail(const std::string& what) const {
        throw std::invalid_argument("Dialog template, line " + std::to_string(m_line) + ": " + what);
    }

    void next() {
        // At the end of the text the search gives npos, which the next line cuts down to what is
        // left.
        const std::size_t start = m_rest.find_first_not_of(" \t\r,|"); // the signs only help to read
        m_rest.remove_prefix(std::min(start, m_rest.size()));
        // Counted when the line end is left behind, not when it is found, so that an error noticed
        // at the end of a line still names that line.
        if (m_token == Token::LineEnd) ++m_line;
        m_word = {};
        if (m_rest.empty()) {
            m_token = Token::End;
            return;
        }
        static constexpr std::string_view signs = "{};\n";
        static constexpr Token meanings[] = {Token::Open, Token::Close, Token::Semicolon, Token::LineEnd};
        const char first = m_rest.front();
        if (const std::size_t sign = signs.find(first); sign != signs.npos) {
            m_token = meanings[sign];
            m_rest.remove_prefix(1);
        } else if (first == '"') {
            text();
        } else {
            // A word ends at a blank, a sign or a quote, so `LVS_REPORT|LVS_SINGLESEL` is read as
            // two words even without blanks.
            m_word = m_rest.substr(0, m_rest.find_first_of(" \t\r,|{};\n\""));
            m_rest.remove_prefix(m_word.size());
            const char* const end = m_word.data() + m_word.size();
            const auto [last, error] = std::from_chars(m_word.data(), end, m_number);
            // Only a word that is a decimal number to its last character counts as one. Something
            // like 12a, or a number too large for an int, stays a word and fails later as an
            // unknown style or control.
            m_token = error == std::errc() && last == end ? Token::Number : Token::Word;
        }
    }

    void text() {
        m_token = Token::Text;
        m_text.Empty();
        std::size_t i = 1;
        for (; i < m_rest.size() && m_rest[i] != '"'; ++i) {
            // A backslash takes the next character along, so an escaped quote does not end the
            // text. Except for n, that character stands for itself.
            const bool escaped = m_rest[i] == '\\' && i + 1 < m_rest.size();
            const char c = escaped ? m_rest[++i] : m_rest[i];
            m_text += escaped && c == 'n' ? '\n' : c;
        }
        if (i >= m_rest.size()) fail("a text does not end");
        m_rest.remove_prefix(i + 1);
    }

    // A text, an id, a place and styles, each if there is one.
    Item arguments(const Kind* kind) {
        // Without a number the control gets IDC_STATIC, the one id that several controls may
        // share.
        Item item{kind, {}, IDC_STATIC, kind ? kind->style : 0, {}, {}};
        next();
        if (m_token == Token::Text) {
            item.text = m_text;
            next();
        }
        if (m_token == Token::Number) {
            item.id = static_cast<UINT>(m_number);
            // The set belongs to the parser and not to a block, so a number used inside a group is
            // taken for the whole dialog.
            if (kind && item.id != IDC_STATIC && !m_ids.insert(item.id).second)
                fail("the number " + std::to_string(item.id) + " is taken");
            next();
        } else if (!kind) {
            // A width of zero is what later makes build arrange the controls instead of placing
            // them.
            item.id = 0; // the width of a dialog
        }
        int numbers[4] = {};
        for (int& number : numbers) {
            if (m_token != Token::Number) break;
            number = m_number;
            next();
        }
        // The text gives a corner and a size, the rectangle keeps two corners: 7, 7, 224, 145
        // becomes left 7, top 7, right 231, bottom 152. Numbers left out are zero, which gives an
        // empty rectangle.
        item.place = {{numbers[0], numbers[1]}, SIZE{numbers[2], numbers[3]}};
        for (; m_token == Token::Word; next()) {
            const auto style = std::ranges::find(styles, m_word, &std::pair<std::string_view, DWORD>::first);
            if (style == std::end(styles)) fail("no such style: " + std::string(m_word));
            item.style |= style->second;
        }
        // Whatever is left here is out of order or one too many, such as a fifth number of a place
        // or a text after the id.
        if (m_token == Token::Number || m_token == Token::Text) fail("the line ends too late");
        return item;
    }

    // Reads up to a closing bracket or the end and leaves that token for the caller, who knows
    // which of the two is right. There is at least one column in the result, so back() and front()
    // work for an empty dialog too.
    std::vector<Column> block() {
        std::vector<Column> columns(1);
        for (bool newRow = true;;) {
            if (m_token == Token::LineEnd || m_token == Token::Semicolon) {
                // A semicolon only parts controls of the same row. The flag waits for the next
                // control, so blank lines leave no empty rows behind.
                newRow |= m_token == Token::LineEnd;
                next();
                continue;
            }
            if (m_token == Token::Close || m_token == Token::End) return columns;
            if (m_word == "COLUMN") {
                columns.emplace_back();
                next();
                continue;
            }
            const Kind* const kind = std::ranges::find_if(
                kinds, [this](const Kind& candidate) { return m_word == candidate.name; });
            if (kind == std::end(kinds)) fail("no such control: " + std::string(m_word));
            if (std::exchange(newRow, false)) columns.back().emplace_back();
            Item& item = columns.back().back().emplace_back(arguments(kind));
            if (m_token != Token::Open) continue;
            if (kind->make) fail("only groups hold others");
            next();
            // The inner call fills a vector of its own, so `item` still refers to its place in the
            // outer one when the result arrives.
            item.columns = block();
            if (m_token != Token::Close) fail("a group does not end");
            next();
        }
    }

    std::string_view m_rest, m_word;
    // Starts as End and not as LineEnd, or the first call of next would count a line too many.
    Token m_token = Token::End;
    CString m_text;
    int m_number = 0, m_line = 1;
    std::set<UINT> m_ids;
};

DialogTemplate::DialogTemplate(const char* text) {
    // Sources are written in UTF-8.
    const std::string converted = platform::fromUtf8(text);
    // The parser only looks into `converted` and keeps no copy, so the string has to outlive it.
    // The template itself keeps CStrings and numbers, nothing that points there.
    Parser(converted).parse(*this);
}

// ------------------------------------------------------------------------------------------------ building

static bool growsDown(const QWidget* widget) {
    return widget->sizePolicy().expandingDirections() & Qt::Vertical;
}

// Qt's own takes the keys that press a button, even without one to press. On some desktops Enter is among
// them, which is for the dialog.
class GroupBox : public QGroupBox {
public:
    using QGroupBox::QGroupBox;

protected:
    // QWidget still moves the focus with Tab, and leaves the other keys unaccepted, so they travel
    // up to the dialog.
    bool event(QEvent* event) override {
        return event->type() == QEvent::KeyPress ? QWidget::event(event) : QGroupBox::event(event);
    }
};

// `last` is the control before, whose label or buddy this may be.
QWidget* DialogTemplate::make(const Item& item, QWidget* parent, QWidget*& last) {
    if (!item.kind->make) {
        auto* const group = new GroupBox(toQt(item.text), parent);
        bool grows = false;
        // `last` goes in and comes out, so a label before the group can belong to the first
        // control in it. The group itself never becomes `last`.
        if (!item.columns.empty()) group->setLayout(arrange(item.columns, group, last, grows));
        // A group with nothing that grows keeps its height, and spare room goes elsewhere.
        group->setSizePolicy(QSizePolicy::Preferred, grows ? QSizePolicy::Expanding : QSizePolicy::Fixed);
        return group;
    }
    CWnd* const control = item.kind->make();
    const DWORD style = item.style | WS_CHILD | WS_VISIBLE;
    const CREATESTRUCT create{nullptr, 0, 0, 0, 0, style, 0, nullptr, nullptr};
    QWidget* const widget = control->createWidget(parent, create);
    if (style & WS_DISABLED) widget->setEnabled(false);
    control->attach(widget, item.id, style);
    control->deleteWithWindow();
    if (!item.text.IsEmpty()) control->setWidgetText(toQt(item.text));

    // For a label, an edit field and a spin in this order, the field becomes the buddy of both. Of
    // two labels in a row only the second gets the control that follows.
    if (auto* spin = dynamic_cast<CSpinButtonCtrl*>(control))
        spin->SetBuddy(CWnd::fromWidget(last));
    else if (auto* label = qobject_cast<QLabel*>(last); label && !qobject_cast<QLabel*>(widget))
        label->setBuddy(widget);
    return last = widget;
}

bool DialogTemplate::isPushButton(const Item& item) {
    // The low four bits hold the type of a button, of which 0 and 1 are push buttons. Check boxes,
    // radio buttons and BS_OWNERDRAW have higher ones.
    return item.kind->make == &makeControl<CButton> && (item.style & 0xF) <= BS_DEFPUSHBUTTON;
}

// Columns side by side. `grows` tells whether something in them has use for more height.
QLayout* DialogTemplate::arrange(const std::vector<Column>& columns, QWidget* host, QWidget*& last,
                                 bool& grows) {
    // Has no parent yet. The caller hangs it into a group or the dialog, while the controls get
    // `host` as their parent at once.
    auto* const sides = new QHBoxLayout;
    for (const Column& column : columns) {
        auto* const grid = new QGridLayout;
        sides->addLayout(grid);
        bool columnGrows = false;
        // A button is as wide as its column only where the column has nothing else.
        const bool hasOnlyButtons = std::ranges::all_of(
            column, [](const auto& row) { return row.size() == 1 && isPushButton(row[0]); });

        for (int row = 0; row != static_cast<int>(column.size()); ++row) {
            const std::vector<Item>& items = column[static_cast<std::size_t>(row)];
            // The buttons of a row stay together, and a spin with its field.
            const bool isButtonRow = !hasOnlyButtons && std::ranges::all_of(items, isPushButton);
            const auto isSpin = [](const Item& item) {
                return item.kind->make == &makeControl<CSpinButtonCtrl>;
            };
            // Counts the grid cells of the row. A check box, a field and a spin make two, because
            // the spin shares the cell of the field.
            const auto places = isButtonRow ? 1 : std::ranges::count_if(items, std::not_fn(isSpin));
            QHBoxLayout* cell = nullptr;
            for (int place = 0; const Item& item : items) {
                if (!cell || !(isButtonRow || isSpin(item))) {
                    cell = new QHBoxLayout;
                    if (!isButtonRow) cell->setSpacing(0);
                    // The last cell reaches to the right edge (-1), so a row with fewer controls
                    // than others still fills the width.
                    grid->addLayout(cell, row, place, 1, place + 1 < places ? 1 : -1);
                    ++place;
                }
                QWidget* const widget = make(item, host, last);
                columnGrows |= growsDown(widget);
                cell->addWidget(widget);
            }
            if (isButtonRow && cell) cell->addStretch();
        }
        // The first place, often labels, stays as narrow as it can, and the others share the rest.
        for (int place = 1; place < grid->columnCount(); ++place) grid->setColumnStretch(place, 1);
        // An empty row at the bottom takes the spare height, which would otherwise pull the rows
        // apart.
        if (!columnGrows) grid->setRowStretch(grid->rowCount(), 1);
        grows |= columnGrows;
    }
    return sides;
}

void DialogTemplate::build(QWidget* host) const {
    if (m_size.cx) {
        place(host);
        return;
    }
    // A copy, since the last row may be moved out of it and the template must stay whole for the
    // next dialog.
    std::vector<Column> columns = m_columns;
    std::vector<Item> ending;
    const auto ends = [](const Item& item) { return item.id == IDOK || item.id == IDCANCEL; };
    // A last row of buttons without OK or Cancel among them stays where it is, as part of its
    // column.
    if (Column& rows = columns.back(); !rows.empty() && std::ranges::all_of(rows.back(), isPushButton) &&
                                       std::ranges::any_of(rows.back(), ends)) {
        ending = std::move(rows.back());
        rows.pop_back();
    }
    auto* const layout = new QVBoxLayout(host);
    QWidget* last = nullptr;
    bool grows = false;
    // The stretch gives all spare height to the columns, and the buttons below keep theirs.
    layout->addLayout(arrange(columns, host, last, grows), 1);
    if (ending.empty()) return;
    auto* const buttons = new QDialogButtonBox(host);
    for (const Item& item : ending) {
        // The cast rests on the test above, which lets only push buttons into `ending`.
        auto* const button = static_cast<QPushButton*>(make(item, host, last));
        const bool isDefault = button->isDefault();
        buttons->addButton(button, item.id == IDOK       ? QDialogButtonBox::AcceptRole
                                   : item.id == IDCANCEL ? QDialogButtonBox::RejectRole
                                                         : QDialogButtonBox::ActionRole);
        // Set again after the button has changed its place, so that the template decides which one
        // is the default.
        button->setDefault(isDefault);
    }
    layout->addWidget(buttons);
}

bool DialogTemplate::pressEnterButton(const QWidget& host) {
    const QList<QPushButton*> buttons = host.findChildren<QPushButton*>();
    auto button = std::ranges::find_if(buttons, &QPushButton::hasFocus);
    if (button == buttons.end()) button = std::ranges::find_if(buttons, &QPushButton::isDefault);
    if (button == buttons.end()) return false;
    // A key held down clicks once, but its repeats still return true, or the caller would send
    // IDOK for them. The same goes for a disabled button, on which click() does nothing.
    if (!WindowEvents::instance().keyboard.latest().isRepeated) (*button)->click();
    return true;
}

// Fonts differ in how long they make a text. The units grow until every text has room, and all places with
// them, so that nothing is cut and nothing overlaps.
void DialogTemplate::place(QWidget* host) const {
    const QFontMetricsF font(host->font());
    const QString letters = QStringLiteral("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz");
    // With letters 8 pixels wide on average and a font 16 high, both units start at 2, and a
    // button of 52 by 14 gets 104 by 28 pixels.
    double unitX = font.horizontalAdvance(letters) / static_cast<double>(letters.size()) / 4;
    double unitY = font.height() / 8;

    std::vector<std::pair<QWidget*, CRect>> placed;
    QWidget* last = nullptr;
    for (const std::vector<Item>& row : m_columns.front()) {
        for (const Item& item : row) {
            QWidget* const widget = make(item, host, last);
            // The controls inside a frame are its siblings here, so it has to lie beneath them.
            if (!item.kind->make) widget->lower();
            placed.emplace_back(widget, item.place);
            const QSize wanted = widget->sizeHint();
            // An empty place would divide by zero below. Groups and controls that can use any
            // height, such as lists, have no say in the units.
            if (item.place.IsRectEmpty() || !item.kind->make || growsDown(widget)) continue;
            // If the text of that button wants 130 pixels, unitX rises to 130 / 52 = 2.5, for
            // every control and the dialog alike.
            if (!item.text.IsEmpty()) unitX = std::max(unitX, wanted.width() / double(item.place.Width()));
            unitY = std::max(unitY, wanted.height() / double(item.place.Height()));
        }
    }
    // Corners are rounded, not sizes, so neighbours still meet: at 1.5 pixels a unit, 7 to 10 and
    // 10 to 13 become 11 to 15 and 15 to 20.
    const auto scaled = [&](const POINT& point) {
        return QPoint(qRound(point.x * unitX), qRound(point.y * unitY));
    };
    // A second pass, because the last control measured may still have raised the units.
    for (const auto& [widget, place] : placed) {
        const QPoint corner = scaled(place.TopLeft()), end = scaled(place.BottomRight());
        widget->setGeometry(QRect(corner, QSize(end.x() - corner.x(), end.y() - corner.y())));
    }
    // The host gets a size but no layout, and from that CDialog::createWidget sees that the size
    // is to be fixed.
    const QPoint size = scaled({m_size.cx, m_size.cy});
    host->resize(size.x(), size.y());
}
