#pragma once

#include "outside/maths/Vector3.h"

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

// A box along the axes. A new one holds nothing.
struct KV_Box {
    static constexpr double Far = std::numeric_limits<double>::max();
    M_Vector3d low{Far, Far, Far}, high{-Far, -Far, -Far};

    void include(const M_Vector3d& point) {
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], point[axis]);
            high[axis] = std::max(high[axis], point[axis]);
        }
    }
    void include(const KV_Box& box) {
        include(box.low);
        include(box.high);
    }
    void grow(double margin) {
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] -= margin;
            high[axis] += margin;
        }
    }
    bool overlaps(const KV_Box& other) const {
        return low.x <= other.high.x && other.low.x <= high.x && low.y <= other.high.y &&
               other.low.y <= high.y && low.z <= other.high.z && other.low.z <= high.z;
    }
};

// Numbered boxes in a tree: finds those that another box or a ray meets without a look at all of them.
class KV_BoxTree {
public:
    explicit KV_BoxTree(const std::vector<KV_Box>& boxes);

    KV_Box getBounds() const { return m_nodes.empty() ? KV_Box() : m_nodes.front().box; }

    template <class Function> void visitOverlapping(const KV_Box& box, Function&& function) const {
        visit([&](const KV_Box& own) { return own.overlaps(box); }, function);
    }
    // Those that the ray meets before `reach`, in units of its direction. The function may shorten that.
    template <class Function> void visitAlong(const M_Vector3d& origin, const M_Vector3d& direction,
                                              const double& reach, Function&& function) const {
        const M_Vector3d inverse(1 / direction.x, 1 / direction.y, 1 / direction.z);
        visit(
            [&](const KV_Box& box) {
                double enter = 0, leave = reach;
                for (int axis = 0; axis < 3; ++axis) {
                    const double a = (box.low[axis] - origin[axis]) * inverse[axis],
                                 b = (box.high[axis] - origin[axis]) * inverse[axis];
                    // Along a side of the box both may be no numbers, which limits nothing.
                    enter = std::max(enter, std::min(a, b));
                    leave = std::min(leave, std::max(a, b));
                }
                return enter <= leave;
            },
            function);
    }

private:
    struct Node {
        KV_Box box;
        int next;         // to go on with when the box is missed
        int first, count; // of the leaf's boxes
    };
    KV_Box build(int first, int count);

    template <class Meets, class Function> void visit(Meets&& meets, Function&& function) const {
        for (int at = 0; at < static_cast<int>(m_nodes.size());) {
            const Node& node = m_nodes[at];
            const bool met = meets(node.box);
            if (met)
                for (int i = node.first; i < node.first + node.count; ++i)
                    if (meets(m_boxes[i].box)) function(m_boxes[i].number);
            at = met ? at + 1 : node.next;
        }
    }

    struct Numbered {
        KV_Box box;
        int number;
    };
    std::vector<Numbered> m_boxes;
    std::vector<Node> m_nodes; // a node's children follow it
};
