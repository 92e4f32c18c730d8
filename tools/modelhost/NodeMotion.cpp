/*
 * Works out the matrix of a node within its parent at a given time. The constructor takes the
 * resting place from the file, addChannel() adds the keys of a clip, and at() puts translation,
 * rotation and scale together, each from its track or, without one, from the resting place.
 * Channels have to be added before widen() and at() are asked, as both look at the tracks only.
 */
#include "tools/modelhost/NodeMotion.h"

#include <algorithm>
#include <cmath>
#include <limits>

using Numbers = std::array<double, 4>;

// Models hold single precision.
static void checkSize(const GltfFile& file, const std::vector<double>& values) {
    // Turned around like this, the test also catches values that are not numbers, for which every
    // comparison is false.
    for (const double value : values)
        if (!(std::abs(value) <= double(std::numeric_limits<float>::max())))
            file.fail("a node's place has numbers that are too large");
}

static Numbers given(const GltfFile& file, const std::vector<double>& values, std::size_t count,
                     const Numbers& otherwise) {
    // What the file leaves out is no error; a wrong count is. Three values leave the fourth at 0.
    if (values.empty()) return otherwise;
    if (values.size() != count) file.fail("a node's place has the wrong number of values");
    checkSize(file, values);
    Numbers result{};
    std::ranges::copy(values, result.begin());
    return result;
}

NodeMotion::NodeMotion(const GltfFile& file, const tinygltf::Node& node) {
    m_isFixed = node.matrix.size() == 16;
    checkSize(file, node.matrix);
    // The file's columns become the rows here, so the numbers 12 to 14, the translation, end up in
    // row 3. The fourth number of each column is dropped.
    if (m_isFixed)
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 3; ++column)
                m_fixed[row][column] = node.matrix[std::size_t(4 * row + column)]; // written column by column
    m_rest[0] = given(file, node.translation, 3, {0, 0, 0});
    m_rest[1] = given(file, node.rotation, 4, {0, 0, 0, 1});
    m_rest[2] = given(file, node.scale, 3, {1, 1, 1});
}

void NodeMotion::addChannel(const GltfFile& file, const tinygltf::AnimationSampler& sampler,
                            const std::string& path) {
    static constexpr std::string_view paths[] = {"translation", "rotation", "scale"};
    const auto found = std::ranges::find(paths, path);
    if (found == std::end(paths)) return;
    // The place in the list above is also the place in m_tracks and m_rest, so their order must
    // stay the same.
    Track& track = m_tracks[found - paths];
    track.components = path == "rotation" ? 4 : 3;
    track.kind = sampler.interpolation == "STEP"          ? Track::Step
                 : sampler.interpolation == "CUBICSPLINE" ? Track::Cubic
                                                          : Track::Linear;
    track.times = file.numbers(sampler.input, 1);
    track.values = file.numbers(sampler.output, track.components);
    // A cubic key has two tangents beside its value: 5 keys of a rotation need 5 * 4 * 3 = 60
    // numbers. Track::at() relies on this count and on the sorted times.
    const std::size_t values =
        track.times.size() * std::size_t(track.components) * (track.kind == Track::Cubic ? 3 : 1);
    if (track.values.size() != values || !std::ranges::is_sorted(track.times))
        file.fail("the keys of an animation do not fit their times");
}

void NodeMotion::widen(double& first, double& last) const {
    for (const Track& track : m_tracks) {
        // The times are sorted, so the ends are enough. A node without keys leaves both limits as
        // they were.
        if (track.times.empty()) continue;
        first = std::min(first, track.times.front());
        last = std::max(last, track.times.back());
    }
}

static M_Quaterniond rotationOf(const Numbers& numbers) {
    return {numbers[3], numbers[0], numbers[1], numbers[2]};
}

// Needs at least one key, as the first is read even for times before it; NodeMotion::at() asks
// only tracks that have some.
Numbers NodeMotion::Track::at(double seconds) const {
    const std::size_t each = kind == Cubic ? 3 : 1;
    // Part 0 to 2 of a cubic key: the tangent before it, the value, the tangent behind it.
    const auto key = [&](std::size_t place, std::size_t part) {
        Numbers result{};
        // For a cubic rotation, the value of key 2 starts at (2 * 3 + 1) * 4 = 28.
        std::copy_n(&values[(place * each + part) * std::size_t(components)], components, result.begin());
        return result;
    };
    const std::size_t middle = kind == Cubic ? 1 : 0;
    // The file's single precision puts many a key a little behind the frame that it belongs to.
    const double shown = kind == Step ? seconds + 1e-4 : seconds;
    // The first key behind the time. With keys at 0, 1 and 2, second 1 gives 2, so the blend
    // starts at key 1 with t = 0. Of keys at the same time the last one counts, and the length
    // below is never 0.
    const std::size_t next = std::size_t(std::ranges::upper_bound(times, shown) - times.begin());
    if (!next) return key(0, middle);
    // Behind the last key its value stays, and a step holds the key before until the next is
    // reached.
    if (next == times.size() || kind == Step) return key(next - 1, middle);
    const double length = times[next] - times[next - 1], t = (seconds - times[next - 1]) / length;
    const Numbers a = key(next - 1, middle), b = key(next, middle);
    if (kind == Linear && components == 4) {
        // Both stand for the same rotation when all signs are turned; the shorter way is meant.
        const M_Quaterniond from = rotationOf(a), to = rotationOf(b),
                            turned = M_Quaterniond::slerp(from, from.dot(to) < 0 ? -to : to, t);
        return {turned.x, turned.y, turned.z, turned.w};
    }
    Numbers result;
    if (kind == Linear) {
        for (int i = 0; i < 4; ++i) result[i] = a[i] + (b[i] - a[i]) * t;
        return result;
    }
    const Numbers leaving = key(next - 1, 2), arriving = key(next, 0);
    const double t2 = t * t, t3 = t2 * t;
    // A Hermite curve. The tangents are changes per second, so they are multiplied by the seconds
    // between the keys. Halfway, both values count 0.5 and the tangents 0.125 and -0.125 times the
    // length.
    for (int i = 0; i < 4; ++i)
        result[i] = (2 * t3 - 3 * t2 + 1) * a[i] + (t3 - 2 * t2 + t) * length * leaving[i] +
                    (3 * t2 - 2 * t3) * b[i] + (t3 - t2) * length * arriving[i];
    return result;
}

max::Matrix3 NodeMotion::at(double seconds) const {
    // A matrix counts only while no track has keys; otherwise the place is put together from its
    // parts.
    if (m_isFixed && !isAnimated()) return m_fixed;
    Numbers place[3];
    for (int i = 0; i < 3; ++i) place[i] = m_tracks[i].times.empty() ? m_rest[i] : m_tracks[i].at(seconds);

    M_Quaterniond rotation = rotationOf(place[1]);
    if (rotation == M_Quaterniond(0, 0, 0, 0)) rotation = {};
    max::Matrix3 m(rotation.toMatrix(), {place[0][0], place[0][1], place[0][2]});
    for (int row = 0; row < 3; ++row) {
        // What is scaled to nothing would take what hangs on it along for good.
        const double scale = place[2][std::size_t(row)];
        // Scaling the rows stretches the node along its own axes before it is turned, and leaves
        // the translation alone. A scale of -1e-6 becomes 1e-5 and loses its sign, while -2 stays
        // and mirrors.
        m[row] *= std::abs(scale) < 1e-5 ? 1e-5 : scale;
    }
    return m;
}
