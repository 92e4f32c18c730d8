#pragma once

#include "outside/maths/Vector3.h"

#include <limits>
#include <vector>

class P_Camera;
class X_Level;

// What is seen from inside a level: the room around the camera, and others through the exits in between. Over
// the walls of what has no roof one sees everything.
class Sight {
public:
    explicit Sight(const X_Level& level); // whose rooms are in the simulated world

    void look(const P_Camera& camera);
    bool seesRoom(int room) const;                              // or what reaches out of it, such as stairs
    bool seesBall(const M_Vector3& middle, float radius) const; // whether it reaches into such a room

private:
    static constexpr float Most = std::numeric_limits<float>::max();

    struct Box {
        M_Vector3 low, high;

        bool isNear(const Box& other, float distance) const; // below zero: overlaps it by more than that
    };
    struct Part { // of what lies before the camera, by its slopes to the side and upwards
        float left = Most, bottom = Most, right = -Most, top = -Most;

        bool isEmpty() const { return left >= right || bottom >= top; }
        bool add(const Part& other); // whether that was more
        Part cutBy(const Part& other) const;
    };
    struct Room {
        Box box; // without a roof it ends in the sky
        std::vector<int> exits;
        Part seen; // in which it is seen, at most
    };

    bool reachesIn(const Box& box) const;
    static Part find(const P_Camera& camera, const M_Vector3* corners, int count);

    const X_Level& m_level;
    std::vector<Room> m_rooms;
    std::vector<Box> m_seen; // of the rooms of which that is any
    bool m_seesAll = true;
};
