#pragma once

#include "platform/max/Math.h"
#include "tools/modelhost/GltfFile.h"

#include <array>
#include <memory>

// How a node stands within its parent, and how a clip moves it.
class NodeMotion {
public:
    NodeMotion(const GltfFile& file, const tinygltf::Node& node);

    // One of the clip's channels for this node. Others than translation, rotation and scale mean nothing
    // here.
    void addChannel(const GltfFile& file, const tinygltf::AnimationSampler& sampler, const std::string& path);

    bool isAnimated() const {
        return !m_tracks[0].times.empty() || !m_tracks[1].times.empty() || !m_tracks[2].times.empty();
    }
    void widen(double& first, double& last) const; // to the times of its keys
    max::Matrix3 at(double seconds) const;

private:
    struct Track {
        std::vector<double> times, values;
        enum { Linear, Step, Cubic } kind = Linear;
        int components = 0;

        // Four numbers at most; rotations are blended as such.
        std::array<double, 4> at(double seconds) const;
    };

    max::Matrix3 m_fixed; // of a node that has a matrix, which no clip moves
    bool m_isFixed = false;
    std::array<double, 4> m_rest[3]; // translation, rotation (x, y, z, w), scale
    Track m_tracks[3];
};
