/*
 * Builds the bytes of a small level out of known values that the loading tests look up again. The
 * private writers append to one shared file, so the order of the calls is the order of the format,
 * and the tests take a new object for each level they write. Keyed records stand in the order of
 * their keys without case, "pane" before "Wall", because a loaded level is expected to save to the
 * same bytes.
 */
#pragma once

#include "curvelib/Graph.h"
#include "outside/mathgfx/Image.h"
#include "testkit/Streams.h"

#include <string>

// A small level, written value by value: a hall and a yard with an exit between them, and one of everything
// else. The parts that tests vary are members.
class LevelFile {
public:
    int version = 32;
    bool adultContent = false;
    // This is just the number written in front of a picture; the bytes behind it are TGA whatever
    // it says.
    unsigned pictureFormat = G_Image::TGA;
    G_Color wallColor{0, 100, 0};
    // These names are looked up in the shared database during a load, and an unknown one makes the
    // load fail if there is a database.
    std::string skin = "Guard", levelItem = "Pistol", category = "Glass";

    // No section carries a name in the bytes, so a piece moved or left out here shifts everything
    // that a reader takes after it.
    std::string write() {
        file << version;
        writeMaterials();
        file << 1 << 0; // lightmaps
        picture({9, 9, 9});
        writeExits();

        pool();
        file << 1 << 7; // static meshes
        mesh();

        file << 1 << string("lamp");
        // The name is written twice, first as the key in the container and then as part of the
        // object.
        object("lamp", 0);
        file << M_Matrix3() << 10.0f << 20.0f << 30.0f << 40.0f; // rotation, colour
        file << 1.0f << 2.0f << 0.5f << 1.5f << 8.0f << 2.0f;    // area to multiplier

        file << 1 << string("start");
        object("start", 0);
        file << 3;

        writeFSMs();

        file << 1 << string("guard");
        object("guard", 1);
        file << skin;
        for (const char* message : {"init", "death", "activate", "special"}) names({message});

        file << 1 << string("switch");
        // The parent is the dynamic mesh "Door"; the other case shows that links ignore it.
        object("switch", 0, "DOOR");
        file << 2.5f << 1;

        writeDynamicMesh();

        file << 1 << string("gun");
        // There is no room 99, so the gun loads without an occupied room.
        object("gun", 99);
        file << levelItem;

        file << 1 << 4; // point lights
        object("", 1);
        file << 1.0f << 2.0f << 3.0f << 4.0f << 6.0f << 0.0f;

        writeRooms();
        return testkit::bytesOf(file);
    }

private:
    using string = std::string;

    // Writes just the head of a list; the caller must let exactly count entries follow.
    void list(int count) {
        file.writeTag(R_MemoryFile::TypeList);
        file << count;
    }
    void map(int count) {
        file.writeTag(R_MemoryFile::TypeMap);
        file << count;
    }
    void names(std::initializer_list<const char*> texts) {
        list(int(texts.size()));
        for (const char* text : texts) file << string(text);
    }
    void keys(std::initializer_list<int> numbers) {
        list(int(numbers.size()));
        for (const int number : numbers) file << number;
    }
    void pair(const string& first, const string& second) {
        file.writeTag(R_MemoryFile::TypePair);
        file << first << second;
    }
    // The first matrix places the object in its room, the second in its parent. The different
    // distances, 1 and 2, let a test tell which one was used.
    void object(const string& name, int room, const string& parent = "") {
        file << name << at(1) << at(2) << room << parent;
    }
    static M_Matrix4x3 at(float x) { return {{}, {x, 0, 0}}; }

    void picture(const G_Color& color) {
        G_Image image(2, 2);
        for (int i = 0; i < 4; ++i) image.getPixels()[i] = color;
        const G_Image::Buffer bytes = image.saveBuffer(G_Image::TGA);
        file << pictureFormat << int(bytes.size());
        file.write(bytes.data(), unsigned(bytes.size()));
    }

    void writeMaterials() {
        file << 2 << string("pane");
        picture({100, 0, 0});
        file << string("Wall");
        picture(wallColor);
        // Two maps that mirror each other: from tag to category and material, then back. Polygons
        // refer to a material by its tag, here 1 for the glass window.
        map(2);
        file << 0;
        pair("concrete", "wall");
        file << 1;
        pair("glass", "window");
        map(2);
        pair("concrete", "wall");
        file << 0;
        pair("glass", "window");
        file << 1;

        file << 2 << string("Concrete") << 1 << string("wall");
        file << string("wall") << string() << false << false;
        // No picture is called "gone", so this material loads without a map.
        file << category << 2 << string("broken") << string("gone") << string() << false << false;
        file << string("window") << string("pane") << string("wall") << true << adultContent;
    }

    void writeExits() {
        file << 2;
        for (const int room : {0, 1}) {
            // The exits lead to each other: 1 - 0 = 1 for the hall and 1 - 1 = 0 for the yard.
            file << string(room ? "yard_exit" : "hall_exit") << 3u << M_Vector3(0, 0, 0) << M_Vector3(1, 0, 0)
                 << M_Vector3(0, 1, 0) << M_Vector3(0, 0, 1) << at(5) << room << 1 - room
                 << string(room ? "HALL_EXIT" : "yard_exit");
            list(1);
            keys({0, 1, 2});
        }
    }

    // Vertices of a triangle: index, two pairs of texture coordinates, edge, smooth.
    void pool() {
        list(3);
        for (const int i : {0, 1, 2}) {
            const float coordinates[] = {0.25f, 0.5f, 0.75f, 1};
            // The low 23 bits hold the polygon, bit 23 the crease and the bits above it the edge:
            // 2 << 24 | 1 << 23 | 5 = 0x02800005. All 23 low bits set mean no neighbour, which
            // reads back as -1.
            const std::uint32_t edge = i ? 0x7FFFFF : 0x02800005; // edge 2 of polygon 5, a crease
            const std::uint8_t smooth = i == 1;
            // Raw writes field by field give 4 + 16 + 4 + 1 = 25 bytes for a vertex, without the
            // padding a struct would have.
            file.write(&i, 4);
            file.write(coordinates, 16);
            file.write(&edge, 4);
            file.write(&smooth, 1);
        }
    }
    void mesh() {
        file << 3u << M_Vector3(0, 0, 0) << M_Vector3(3, 0, 0) << M_Vector3(0, 3, 0);
        list(3);
        for (int i = 0; i < 3; ++i) file << M_Vector3(0, 0, 1);
        file << at(4);
        file << 1 << 0 << 0 << 3 << M_Vector3(0, 0, 1) << 2u << 1 << 0 << 1.5f << 0.5f << 6;
    }

    // Three parts: messages sent always before, those for the state "open", and an empty list of
    // those sent always after.
    void messageStrings(const char* message) {
        names({message});
        map(1);
        file << string("open");
        names({"a", "b"});
        names({});
    }
    void writeFSMs() {
        file << 2;
        // A state machine belongs to the object whose name stands before the dot, so these go with
        // the mesh "Door" and the trigger "switch".
        for (const char* name : {"door.DO", "SWITCH.trigger"}) {
            file << string(name);
            object(name, 0);
            names({"closed", "open"});
            file << string("closed");
            messageStrings("init");
            // Three groups of handlers follow: one for a switch to the state "open", none for
            // sending, and one for other messages, named "timer".
            map(1);
            file << string("open");
            messageStrings("creak");
            map(0);
            map(1);
            file << string("timer");
            messageStrings("tick");
        }
    }

    void writeDynamicMesh() {
        pool();
        file << 1 << string("Door");
        mesh();
        object("Door", 1);
        file << 1 << string("opening") << 2.0f << at(0);
        M_Matrix4x3 end = at(4);
        end.rotation.makeRotation({0, 1, 0}, 1);
        file << end;
        names({"leaving"});
        names({"closed"});
        names({"opened"});
        const float way[] = {0, 4}, turn[] = {0, 1, 5, 5, 7, 7};
        // Both sizes multiplied give the floats in the array: 1 * 2 for way and 3 * 2 for turn.
        file << T_Graph(1, 2, way) << T_Graph(3, 2, turn);
        file << true << false << true << false << true << false;
    }

    void writeRooms() {
        file << 2;
        for (const int room : {0, 1}) {
            file << room;
            keys({7});
            names({"lamp"});
            names({room ? "yard_exit" : "HALL_EXIT"});
            names({"start"});
            names({"door.DO", "switch.trigger"});
            names({"guard"});
            names({"switch"});
            names({"door"});
            // The level has no item "lost"; the room still counts it and writes it back when
            // saved.
            names({"gun", "lost"});
            keys({4});
            file << string(room ? "yard" : "hall") << 0.5f;
        }
    }

    R_MemoryFile file{8192};
};
