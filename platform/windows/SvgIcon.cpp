/*
 * Draws icons from SVG shapes anew whenever a picture is wanted. The engine's pixmap prepares a
 * clear surface and has paint fill it; paint builds the document with svgPicture, puts in the
 * palette's colour and renders it.
 */
#include "platform/windows/SvgIcon.h"

#include <QGuiApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QSvgRenderer>
#include <utility>

QByteArray svgPicture(int size, const std::string& shapes) {
    const std::string field = std::to_string(size);
    return QByteArray::fromStdString("<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 " + field +
                                     " " + field + "\">" + shapes + "</svg>");
}

class SvgIcon : public QIconEngine {
public:
    explicit SvgIcon(std::string shapes) : m_shapes(std::move(shapes)) {}

    QIconEngine* clone() const override { return new SvgIcon(m_shapes); }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        QPixmap picture(size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        paint(&painter, QRect({}, size), mode, state);
        return picture;
    }
    void paint(QPainter* painter, const QRect& place, QIcon::Mode mode, QIcon::State) override {
        const QPalette::ColorGroup group = mode == QIcon::Disabled ? QPalette::Disabled : QPalette::Active;
        QByteArray picture = svgPicture(16, m_shapes);
        // A plain replacement of text: wherever these three letters stand they become a name such
        // as #000000, so ids and other words in the shapes must not contain them.
        picture.replace("ink",
                        QGuiApplication::palette().color(group, QPalette::ButtonText).name().toLatin1());
        if (mode == QIcon::Disabled) painter->setOpacity(0.5);
        QSvgRenderer(picture).render(painter, QRectF(place));
    }

private:
    std::string m_shapes;
};

// The QIcon takes over the engine and deletes it.
QIcon svgIcon(const char* shapes) { return QIcon(new SvgIcon(shapes)); }
