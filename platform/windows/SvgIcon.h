#pragma once

#include <QByteArray>
#include <QIcon>
#include <string>

// Pictures that programs write down as shapes of SVG.
QByteArray svgPicture(int size, const std::string& shapes); // `size` by `size` units

// An icon of 16 by 16 units. What has the colour "ink" takes that of the desktop's texts at the moment when
// it is shown, so that it is seen on light and on dark ones.
QIcon svgIcon(const char* shapes);
