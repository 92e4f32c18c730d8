#include "bedrock/Maths.h"

#include "platform/services/Time.h"

#include <bit>
#include <cmath>

std::uint8_t M_LUTInverseSqrt[256];
int M_MathInit::count = 0;

void M_funcMakeInverseSqrtLUT() {
    for (std::uint32_t i = 0; i < 256; ++i) {
        // The middle of the step that this index stands for, between 0.5 and 2.
        const float x = std::bit_cast<float>(i << 16 | 0x3F008000);
        const float root = static_cast<float>(std::sqrt(static_cast<double>(x)));
        const std::uint32_t bits = std::bit_cast<std::uint32_t>(1.0f / root);
        M_LUTInverseSqrt[i] = static_cast<std::uint8_t>((bits + 8192) >> 15);
    }
    M_LUTInverseSqrt[128] = 255; // just above 1, where no rounding may carry over to 0
}

// Gradient noise over a lattice of random gradients that repeats every 256 units.
namespace {

constexpr int latticeSize = 256;

struct Lattice {
    // The start is repeated behind the end, so that a sum of two indices needs no wrapping.
    int permutation[2 * latticeSize + 2];
    float gradients1[2 * latticeSize + 2];
    M_Vector2 gradients2[2 * latticeSize + 2];
    M_Vector3 gradients3[2 * latticeSize + 2];

    void build();
};
constinit Lattice g_lattice{}; // M_MathInit may come before the dynamic start of this file

float randomComponent() { return static_cast<float>(R_rand() % 512 - 256) / 256; }

void Lattice::build() {
    for (int i = 0; i < latticeSize; ++i) {
        permutation[i] = i;
        gradients1[i] = randomComponent();
        // Braces, unlike arguments, are evaluated in order.
        gradients2[i] = M_Vector2{randomComponent(), randomComponent()};
        gradients2[i] /= std::sqrt(gradients2[i].lengthSquared());
        gradients3[i] = M_Vector3{randomComponent(), randomComponent(), randomComponent()};
        gradients3[i] /= std::sqrt(gradients3[i].lengthSquared());
    }
    for (int i = latticeSize - 1; i > 0; --i) std::swap(permutation[i], permutation[R_rand() % latticeSize]);
    for (int i = 0; i < latticeSize + 2; ++i) {
        permutation[latticeSize + i] = permutation[i];
        gradients1[latticeSize + i] = gradients1[i];
        gradients2[latticeSize + i] = gradients2[i];
        gradients3[latticeSize + i] = gradients3[i];
    }
}

// Where a coordinate lies between its two lattice points.
struct Cell {
    int below, above;
    float fromBelow, fromAbove; // distances to the two
    float weight;               // of the upper one, flat at both ends

    explicit Cell(float x) {
        const float shifted = x + 4096, whole = std::floor(shifted);
        below = static_cast<int>(whole) & (latticeSize - 1);
        above = (below + 1) & (latticeSize - 1);
        fromBelow = shifted - whole;
        fromAbove = fromBelow - 1;
        weight = fromBelow * fromBelow * (3 - 2 * fromBelow);
    }
};

float blend(float weight, float a, float b) { return a + weight * (b - a); }

// Halves the frequency down to 1 and adds what `octave` gives for each.
template <class Octave> float sumOctaves(float frequency, Octave octave) {
    float sum = 0;
    for (; frequency >= 1; frequency /= 2) sum += octave(frequency) / frequency;
    return sum;
}

} // namespace

M_MathInit::M_MathInit() {
    if (count++) return;
    M_funcMakeInverseSqrtLUT();
    R_srand(0x0BADBEEF); // the noise is the same in every run,
    g_lattice.build();
    R_srand(platform::milliseconds()); // other random numbers are not
}

M_MathInit::~M_MathInit() { --count; }

float M_snoise(float x) {
    const Cell cx(x);
    const int* p = g_lattice.permutation;
    const float* gradients = g_lattice.gradients1;
    return blend(cx.weight, cx.fromBelow * gradients[p[cx.below]], cx.fromAbove * gradients[p[cx.above]]);
}

float M_snoise(const M_Vector2Template<float>& at) {
    const Cell cx(at.x), cy(at.y);
    const int* p = g_lattice.permutation;
    const int left = p[cx.below], right = p[cx.above];
    const auto corner = [](int index, float x, float y) {
        return g_lattice.gradients2[g_lattice.permutation[index]].dot({x, y});
    };
    const float low = blend(cx.weight, corner(left + cy.below, cx.fromBelow, cy.fromBelow),
                            corner(right + cy.below, cx.fromAbove, cy.fromBelow));
    const float high = blend(cx.weight, corner(left + cy.above, cx.fromBelow, cy.fromAbove),
                             corner(right + cy.above, cx.fromAbove, cy.fromAbove));
    return blend(cy.weight, low, high);
}

float M_snoise(const M_Vector3Template<float>& at) {
    const Cell cx(at.x), cy(at.y), cz(at.z);
    const int* p = g_lattice.permutation;
    const int left = p[cx.below], right = p[cx.above];
    const auto corner = [p](int index, float x, float y, float z) {
        return g_lattice.gradients3[p[index]].dot({x, y, z});
    };
    const auto layer = [&](int z, float fromZ) {
        const float low = blend(cx.weight, corner(p[left + cy.below] + z, cx.fromBelow, cy.fromBelow, fromZ),
                                corner(p[right + cy.below] + z, cx.fromAbove, cy.fromBelow, fromZ));
        const float high = blend(cx.weight, corner(p[left + cy.above] + z, cx.fromBelow, cy.fromAbove, fromZ),
                                 corner(p[right + cy.above] + z, cx.fromAbove, cy.fromAbove, fromZ));
        return blend(cy.weight, low, high);
    };
    return blend(cz.weight, layer(cz.below, cz.fromBelow), layer(cz.above, cz.fromAbove));
}

float M_turbulence(float x, float frequency) {
    return sumOctaves(frequency, [=](float f) { return std::abs(M_noise(x * f)); });
}
float M_turbulence(const M_Vector3Template<float>& at, float frequency) {
    return sumOctaves(frequency, [&](float f) { return std::abs(M_noise(at * f)); });
}
float M_sturbulence(float x, float frequency) {
    return sumOctaves(frequency, [=](float f) { return M_snoise(x * f); });
}
float M_sturbulence(const M_Vector3Template<float>& at, float frequency) {
    return sumOctaves(frequency, [&](float f) { return M_snoise(at * f); });
}

static float exponentFor(float x) { return std::log(x) / std::log(0.5f); }

float M_bias(float x, float b) { return std::pow(x, exponentFor(b)); }

float M_gain(float x, float g) {
    if (x < 0.001f) return 0;
    if (x > 0.999f) return 1;
    const float exponent = exponentFor(1 - g);
    return x < 0.5f ? std::pow(2 * x, exponent) / 2 : 1 - std::pow(2 - 2 * x, exponent) / 2;
}

// Other processors have no such unit and only remember the modes.
#if defined(__x86_64__) || defined(__i386__)
static std::uint16_t readControlWord() {
    std::uint16_t word;
    asm volatile("fnstcw %0" : "=m"(word));
    return word;
}
static void loadControlWord(std::uint16_t word) { asm volatile("fldcw %0" : : "m"(word)); }
#else
static thread_local std::uint16_t controlWord = 0x037F;
static std::uint16_t readControlWord() { return controlWord; }
static void loadControlWord(std::uint16_t word) { controlWord = word; }
#endif

static constexpr int roundingBits = 0x0C00, precisionBits = 0x0300;

M_FPUControl::M_FPUControl() : m_saved(readControlWord()) {}
M_FPUControl::M_FPUControl(Rounding rounding) : M_FPUControl() { setRounding(rounding); }
M_FPUControl::M_FPUControl(Precision precision) : M_FPUControl() { setPrecision(precision); }
M_FPUControl::M_FPUControl(Rounding rounding, Precision precision) : M_FPUControl(rounding) {
    setPrecision(precision);
}
M_FPUControl::~M_FPUControl() { loadControlWord(m_saved); }

M_FPUControl::Rounding M_FPUControl::getRounding() const {
    return static_cast<Rounding>(readControlWord() & roundingBits);
}
M_FPUControl::Precision M_FPUControl::getPrecision() const {
    return static_cast<Precision>(readControlWord() & precisionBits);
}

// Loading the word is slow, so it is left alone where it has the mode already.
void M_FPUControl::setRounding(Rounding rounding) {
    if (getRounding() != rounding) loadControlWord((readControlWord() & ~roundingBits) | rounding);
}
void M_FPUControl::setPrecision(Precision precision) {
    if (getPrecision() != precision) loadControlWord((readControlWord() & ~precisionBits) | precision);
}
