#include "runtime/zonert/LevelRoom.h"

void X_LevelRoom::read(X_LevelReading& reading) {
    reading.file >> m_name >> m_matrix;
    m_soundEnvironment = reading.readPoolText();
    reading.file >> m_boundingBoxMin >> m_boundingBoxMax;
    m_mesh.constructRoom(reading, m_matrix);
    m_mesh.getObject()->setObjectMatrix(m_matrix);
    if (reading.version >= 23) m_volumeLighting.construct(reading);
}
