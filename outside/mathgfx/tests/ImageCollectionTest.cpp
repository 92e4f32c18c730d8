/*
 * Checks that G_ImageCollection gives each image room of its own and wastes little, and that
 * numbers and coordinates lead to the right place.
 */
#include "outside/mathgfx/ImageCollection.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(ImageCollection, PacksWithoutOverlapUntilItIsFull) {
    G_ImageCollection collection(64, 32);
    int texels = 0, count = 0;
    for (int i = 0;; ++i) {
        // Sides shrink from 16 towards 2, and every second image is one row lower, so no image is
        // empty. At most eleven fit into the 2048 texels, which keeps the colours distinct.
        const int side = std::max(16 - i / 2, 2);
        G_Image image(side, side - i % 2);
        std::fill_n(image.getPixels(), image.getWidth() * image.getHeight(), G_Color(i + 1, 0, 0));
        const unsigned id = collection.insert(image);
        if (id == G_ImageCollection::ID_None) break;
        texels += image.getWidth() * image.getHeight();
        ++count;
    }
    const G_Color* pixels = collection.getImage().getPixels();
    const auto drawn = [&](int i) { return std::count(pixels, pixels + 64 * 32, G_Color(i + 1, 0, 0)); };
    for (int i = 0; i < count; ++i) {
        const G_ImageCollection::Entry& entry = *collection.getEntry(i + 1);
        // An image drawn over another would take some of its texels, so the count would fall below
        // the area of the entry.
        EXPECT_EQ(drawn(i), entry.width() * entry.height()) << i;
    }
    EXPECT_EQ(collection.getUnusedTexels(), 64 * 32 - texels);
    EXPECT_LT(collection.getUnusedTexels(), 64 * 32 / 4);
}

TEST(ImageCollection, MapsCoordinatesIntoTheWhole) {
    G_ImageCollection collection(16, 8);
    ASSERT_EQ(collection.insert(8, 8), 1u);
    ASSERT_EQ(collection.insert(8, 8), 2u); // fills what is left exactly
    EXPECT_EQ(collection.insert(1, 1), G_ImageCollection::ID_None);
    // The second entry starts at x = 8: (8 + 0.5 * 8) / 16 = 0.75. It has the full height, so v
    // stays 1.
    EXPECT_EQ(collection.mapUV({0.5f, 1}, 2), M_Vector2(0.75f, 1));
    for (unsigned unknown : {0u, 3u}) {
        EXPECT_EQ(collection.getEntry(unknown), nullptr);
        EXPECT_THROW(collection.mapUV({}, unknown), G_ImageCollectionException_NoSuchID*);
    }
    EXPECT_EQ(G_ImageCollection(4, 4).insert(0, 4), G_ImageCollection::ID_None);
}
