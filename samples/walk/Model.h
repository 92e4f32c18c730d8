#pragma once

#include "models/qm2/ObjectAnimation.h"

#include <memory>
#include <string>
#include <vector>

// A model that plays its animations in turn.
class Model {
public:
    // A ".qm2" file is its own animation. Of a ".qm" script the first block is the model, and one with skin
    // data the skin on it; what they name lies beside the script. Throws an R_Exception*.
    explicit Model(const std::string& file);

    QM2::QM_VirtualObject& getObject() const { return *m_object; }
    QM2::QM_ObjectAnimation& getMeshes() const { return *m_meshes; } // those that are seen
    float getWidth() const;                                          // before it is put anywhere
    void pass(float seconds);

private:
    std::unique_ptr<QM2::QM_VirtualObject> m_object;
    QM2::QM_ObjectAnimation* m_meshes; // the object itself, or its skin
    std::vector<int> m_animations;     // those that take time
    std::size_t m_played = 0;
    float m_time = 0, m_age = 0;
};
