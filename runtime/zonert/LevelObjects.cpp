#include "runtime/zonert/LevelObjects.h"

#include <algorithm>

void X_LevelPointLight::read(X_LevelReading& reading) {
    M_Matrix4x3 matrix;
    reading.file >> matrix;
    m_room = reading.readRoom();
    G_FColor color;
    float range;
    reading.file >> color.r >> color.g >> color.b >> color.a >> range;

    m_light = std::make_unique<P_PointLight>();
    m_light->setObjectMatrix(matrix);
    m_light->setColor(color);
    m_light->setFalloffRange(range);
    m_light->setFalloffCurve({0.01f, 0, 20});
}

void X_LevelFlare::read(X_LevelReading& reading) {
    m_sharedDBName = reading.readPoolText();
    reading.file >> m_matrix;
    m_room = reading.readRoom();
}

void X_LevelLevelItem::read(X_LevelReading& reading) {
    m_name = reading.readPoolText();
    m_sharedDBName = reading.readPoolText();
    reading.file >> m_matrix;
    m_room = reading.readRoom();
}

void X_LevelExit::read(X_LevelReading& reading) {
    unsigned short corners;
    reading.file >> m_name >> m_normal >> m_destinationExit >> m_destinationRoom >> corners;
    if (m_destinationRoom != 0xffff && m_destinationRoom >= reading.rooms) reading.refuse();
    if (m_destinationExit != 0xffff && m_destinationExit >= reading.exits) reading.refuse();
    if (corners > reading.file.getRemaining() / sizeof(M_Vector3)) reading.refuse();
    m_hull.resize(corners);
    for (M_Vector3& corner : m_hull) reading.file >> corner;
}

void X_LevelJumppoint::read(X_LevelReading& reading) {
    reading.file >> m_name >> m_matrix;
    m_room = reading.readRoom();
}

void X_LevelWaypoint::read(X_LevelReading& reading) {
    reading.file >> m_name >> m_matrix;
    m_room = reading.readRoom();
    reading.file >> m_linkID;
    X_LevelStringPool::setReadID(m_linkID);
    const int links = X_LevelStringPool::readShort();
    if (links > std::min(reading.waypoints, reading.linksLeft)) reading.refuse();
    reading.linksLeft -= links;
    m_links.resize(std::size_t(links));
    for (std::uint16_t& link : m_links) {
        link = std::uint16_t(X_LevelStringPool::readShort());
        if (link >= reading.waypoints) reading.refuse();
    }
}

void X_LevelEnemy::read(X_LevelReading& reading) {
    m_name = reading.readPoolText();
    m_skinName = reading.readPoolText();
    reading.file >> m_matrix;
    m_room = reading.readRoom();
    reading.file >> m_characterGroup >> m_useAnimation;
}
