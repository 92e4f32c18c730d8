/*
 * Translates assembled shaders line by line into GLSL statements. translateShader() hands the text
 * to a Translator, which reads the version first, since it settles which registers, instructions
 * and modifiers exist, and then takes the other lines apart. Directives are checked or fill the
 * lists of ShaderCode, while instructions with a target become an expression that assign() writes
 * out as a statement. On the way the code notes which inputs, constants, samplers and coordinates
 * are used. A line that cannot be translated throws a Problem, caught per line, so that one run
 * gathers the errors of several lines.
 */
#include "platform/direct3d/Declaration.h"
#include "platform/direct3d/ShaderCode.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

namespace direct3d {

ShaderCode::Input usualInput(BYTE location) {
    constexpr std::pair<BYTE, BYTE> usual[] = {
        {D3DDECLUSAGE_POSITION, 0}, {D3DDECLUSAGE_BLENDWEIGHT, 0}, {D3DDECLUSAGE_BLENDINDICES, 0},
        {D3DDECLUSAGE_NORMAL, 0},   {D3DDECLUSAGE_PSIZE, 0},       {D3DDECLUSAGE_COLOR, 0},
        {D3DDECLUSAGE_COLOR, 1},
    };
    if (location < std::size(usual)) return {usual[location].first, usual[location].second, location};
    // From v7 on come texture coordinates, numbered from 0: v7 gives set 0 and v9 gives set 2.
    return {D3DDECLUSAGE_TEXCOORD, static_cast<BYTE>(location - 7), location};
}

std::string_view trim(std::string_view text) {
    while (!text.empty() && text.front() <= ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() <= ' ') text.remove_suffix(1);
    return text;
}

namespace {

// One bit per dialect, so that a table entry can name several at once and a test is a single
// "and"; m_dialect itself holds just one of them.
enum Dialect : unsigned { Vertex1 = 1, Vertex2 = 2, Pixel1 = 4, Pixel2 = 8 };
constexpr unsigned vertex = Vertex1 | Vertex2, all = vertex | Pixel1 | Pixel2, late = vertex | Pixel2;

// $0 to $2 stand for the sources, of four components each.
struct Instruction {
    std::string_view name;
    unsigned dialects;
    // Operands after the target; their count is checked even where glsl does not use them all, as
    // in sgn.
    int sources;
    std::string_view glsl;
};

// The first entry with the right name and dialect is taken, so a name may return for another
// dialect with another meaning, as expp and logp do. Comparisons give a bool per component: mix()
// takes $1 where it is true and $2 where it is false, so cmp yields $1 for the components of $0
// that are 0 or more.
constexpr Instruction instructions[] = {
    {"mov", all, 1, "$0"},
    {"add", all, 2, "$0 + $1"},
    {"sub", all, 2, "$0 - $1"},
    {"mul", all, 2, "$0 * $1"},
    {"mad", all, 3, "$0 * $1 + $2"},
    {"dp3", all, 2, "vec4(dot($0.xyz, $1.xyz))"},
    {"dp4", all, 2, "vec4(dot($0, $1))"},
    {"min", late, 2, "min($0, $1)"},
    {"max", late, 2, "max($0, $1)"},
    {"slt", vertex, 2, "vec4(lessThan($0, $1))"},
    {"sge", vertex, 2, "vec4(greaterThanEqual($0, $1))"},
    {"rcp", late, 1, "vec4(1.0 / $0.x)"},
    {"rsq", late, 1, "vec4(inversesqrt(abs($0.x)))"},
    {"frc", late, 1, "fract($0)"},
    {"exp", late, 1, "vec4(exp2($0.x))"},
    {"log", late, 1, "vec4(log2(abs($0.x)))"},
    {"expp", Vertex1, 1, "vec4(exp2(floor($0.x)), fract($0.x), exp2($0.x), 1.0)"},
    {"expp", Vertex2, 1, "vec4(exp2($0.x))"},
    {"logp", Vertex1, 1, "logarithm($0.x)"},
    {"logp", Vertex2, 1, "vec4(log2(abs($0.x)))"},
    {"lit", vertex, 1, "lit($0)"},
    {"dst", vertex, 2, "vec4(1.0, $0.y * $1.y, $0.z, $1.w)"},
    {"abs", Vertex2 | Pixel2, 1, "abs($0)"},
    {"crs", Vertex2 | Pixel2, 2, "vec4(cross($0.xyz, $1.xyz), 0.0)"},
    {"nrm", Vertex2 | Pixel2, 1, "$0 * inversesqrt(dot($0.xyz, $0.xyz))"},
    {"pow", Vertex2 | Pixel2, 2, "vec4(pow(abs($0.x), $1.x))"},
    {"sgn", Vertex2, 3, "sign($0)"},
    {"lrp", Vertex2 | Pixel1 | Pixel2, 3, "mix($2, $1, $0)"},
    {"cnd", Pixel1, 3, "mix($2, $1, greaterThan($0, vec4(0.5)))"},
    {"cmp", Pixel1 | Pixel2, 3, "mix($2, $1, greaterThanEqual($0, vec4(0.0)))"},
    {"dp2add", Pixel2, 3, "vec4(dot($0.xy, $1.xy) + $2.x)"},
};

// A product is one dot product per row over the components in columns: m3x4 takes x, y and z with
// four registers.
struct Matrix {
    std::string_view name;
    int rows;
    std::string_view columns;
};
constexpr Matrix matrices[] = {
    {"m4x4", 4, "xyzw"}, {"m4x3", 3, "xyzw"}, {"m3x4", 4, "xyz"}, {"m3x3", 3, "xyz"}, {"m3x2", 2, "xyz"}};

struct Usage {
    std::string_view name;
    D3DDECLUSAGE usage;
};
constexpr Usage usages[] = {
    {"position", D3DDECLUSAGE_POSITION},         {"blendweight", D3DDECLUSAGE_BLENDWEIGHT},
    {"blendindices", D3DDECLUSAGE_BLENDINDICES}, {"normal", D3DDECLUSAGE_NORMAL},
    {"texcoord", D3DDECLUSAGE_TEXCOORD},         {"tangent", D3DDECLUSAGE_TANGENT},
    {"binormal", D3DDECLUSAGE_BINORMAL},         {"color", D3DDECLUSAGE_COLOR},
};

std::string lower(std::string_view text) {
    std::string result(text);
    for (char& c : result) {
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    }
    return result;
}

bool removeSuffix(std::string_view& text, std::string_view suffix) {
    if (!text.ends_with(suffix)) return false;
    text.remove_suffix(suffix.size());
    return true;
}

// Components in the spelling of GLSL, the last one repeated; empty when they are none.
std::string components(std::string_view text) {
    std::string result;
    for (char c : text) {
        std::size_t place = std::string_view("xyzwrgba").find(c);
        if (place == std::string_view::npos || result.size() == 4) return {};
        // Colours and coordinates share places, so b at place 6 becomes 6 % 4 = 2, which is z.
        result += "xyzw"[place % 4];
    }
    return result;
}

// Components to be written stand in their order, each once.
bool isMask(std::string_view text) {
    // xzw passes while zx and xx do not, since each place must lie beyond the one before. Empty
    // text, which components() gives for a bad mask, fails too.
    auto place = [](char component) { return std::string_view("xyzw").find(component); };
    for (std::size_t i = 1; i < text.size(); ++i) {
        if (place(text[i - 1]) >= place(text[i])) return false;
    }
    return !text.empty();
}

// Thrown and caught inside this file: why a line cannot be translated.
struct Problem {
    std::string text;
};

// Works for one shader and writes straight into m_code as it goes, so after an error that holds
// only a part of the result and must be dropped.
class Translator {
public:
    explicit Translator(ShaderCode& code) : m_code(code) {}

    void translate(std::string_view text, std::string& errors);

private:
    struct Register {
        char file; // r, v, t, c, a, s, or o for an output
        int number;
        std::string name;    // in GLSL
        std::string address; // of c[a0.x + n]
    };
    struct Source {
        Register from;
        std::string prefix, suffix; // of the modifiers
        std::string swizzle;
    };

    void version(std::string_view text);
    void line(std::string_view text);
    void declare(std::string_view name, std::string_view operand);
    void define(const std::vector<std::string_view>& operands);
    bool texture(std::string_view name, const std::vector<std::string_view>& operands);
    void discardBelowZero(const std::string& coordinates);
    void assign(std::string_view target, std::string expression, std::string_view modifiers, bool isPaired);

    std::optional<Register> findRegister(std::string_view text);
    Register readRegister(std::string_view text);
    Source source(std::string_view text);
    std::string expression(const Source& source, int row = 0);
    int count(char file) const;

    bool isPixel1() const { return m_dialect == Pixel1; }

    ShaderCode& m_code;
    Dialect m_dialect = Vertex1;
    bool m_hasVersion = false;
    // Either empty or exactly the end of m_code.glsl, since assign() cuts it off there by its
    // length.
    std::string m_pairable; // the value and the assignment of the last instruction, for a "+" after it
};

void Translator::version(std::string_view text) {
    std::string name = lower(text);
    for (char& c : name) {
        if (c == '_') c = '.';
    }
    constexpr std::string_view known[] = {"vs.1.0", "vs.1.1", "vs.2.0", "ps.1.0",
                                          "ps.1.1", "ps.1.2", "ps.1.3", "ps.2.0"};
    if (std::find(std::begin(known), std::end(known), name) == std::end(known)) {
        throw Problem{"expected a version from vs.1.0 to vs.2.0 or ps.1.0 to ps.1.3 or ps.2.0, found '" +
                      std::string(text) + "'"};
    }
    // The list above has made sure of the form, so the digits stand at places 3 and 5: vs.2.0
    // gives 2 and 0.
    m_code.isPixel = name[0] == 'p';
    m_code.major = name[3] - '0';
    m_code.minor = name[5] - '0';
    m_dialect =
        m_code.isPixel ? (m_code.major == 1 ? Pixel1 : Pixel2) : (m_code.major == 1 ? Vertex1 : Vertex2);
    m_hasVersion = true;
}

int Translator::count(char file) const {
    struct Files {
        int temporaries, inputs, coordinates, constants, samplers;
    };
    // In the order Vertex1, Vertex2, Pixel1, Pixel2. A register is valid below its count, so vs.1
    // ends at c95, and 0 means that the dialect has no such registers.
    constexpr Files files[] = {{12, 16, 0, 96, 0}, {12, 16, 0, 256, 0}, {2, 2, 4, 8, 0}, {12, 2, 8, 32, 16}};
    const Files& own = files[m_dialect == Vertex1   ? 0
                             : m_dialect == Vertex2 ? 1
                             : m_dialect == Pixel1  ? 2
                                                    : 3];
    switch (file) {
    case 'r':
        return own.temporaries;
    case 'v':
        return own.inputs;
    case 't':
        return own.coordinates;
    case 'c':
        return own.constants;
    case 's':
        return own.samplers;
    default:
        return 0;
    }
}

std::optional<Translator::Register> Translator::findRegister(std::string_view text) {
    const std::string name = lower(text);
    constexpr std::string_view vertexOutputs[] = {"opos", "ofog", "od0", "od1", "ot0", "ot1",
                                                  "ot2",  "ot3",  "ot4", "ot5", "ot6", "ot7"};
    constexpr std::string_view pixelOutputs[] = {"oc0", "odepth"};
    auto isOneOf = [&](const auto& names) {
        return std::find(std::begin(names), std::end(names), name) != std::end(names);
    };
    // Outputs are found by their full name. ps.1 has none here, so oc0 falls through and is
    // refused below, because "c0" is not a number.
    if (m_code.isPixel ? m_dialect == Pixel2 && isOneOf(pixelOutputs) : isOneOf(vertexOutputs)) {
        return Register{'o', 0, name, {}};
    }
    if (!m_code.isPixel && name == "a0") return Register{'a', 0, name, {}};
    if (name.size() < 2) return std::nullopt;
    const char file = name[0];
    std::string_view index = std::string_view(name).substr(1);
    std::string address;
    if (file == 'c' && index.front() == '[' && index.back() == ']' && !m_code.isPixel) {
        // c[5], c[a0.x] or c[a0.x + 5]
        index = trim(index.substr(1, index.size() - 2));
        // In c[a0.x + 5] the address is a0.x and the number is 5; c[5] has no address and is the
        // same as c5. Only a plus is taken between the two.
        if (index.starts_with("a0.x")) {
            address = "a0.x";
            index = trim(index.substr(4));
            if (index.empty())
                index = "0";
            else if (index.front() == '+')
                index = trim(index.substr(1));
            else
                return std::nullopt;
        }
    }
    int number = -1;
    auto [end, error] = std::from_chars(index.data(), index.data() + index.size(), number);
    // The whole index has to be a number, so r1x is refused; the next line then refuses what lies
    // outside the range of the dialect.
    if (error != std::errc() || end != index.data() + index.size()) return std::nullopt;
    if (number < 0 || number >= count(file)) return std::nullopt;
    return Register{file, number, file + std::to_string(number), address};
}

Translator::Register Translator::readRegister(std::string_view text) {
    std::optional<Register> found = findRegister(text);
    if (!found) throw Problem{"there is no register '" + std::string(text) + "'"};
    // A vertex shader may read v registers without declaring them; they are then entered once,
    // with the element that is usual for their number.
    if (found->file == 'v' && !m_code.isPixel) {
        auto isDeclared = [&](const ShaderCode::Input& input) { return input.location == found->number; };
        if (std::none_of(m_code.inputs.begin(), m_code.inputs.end(), isDeclared)) {
            m_code.inputs.push_back(usualInput(static_cast<BYTE>(found->number)));
        }
    }
    return *found;
}

Translator::Source Translator::source(std::string_view text) {
    const std::string whole(text);
    Source result;
    if (text.starts_with('-')) {
        result.prefix = "-";
        // 1-r0 is a complement, known to pixel shaders only; other text that starts with 1 is no
        // register.
        text = trim(text.substr(1));
    } else if (m_code.isPixel && text.starts_with('1')) {
        text = trim(text.substr(1));
        if (!text.starts_with('-')) throw Problem{"cannot read '" + whole + "'"};
        result.prefix = "1.0 - ";
        text = trim(text.substr(1));
    }
    // The dot of a relative address is not that of a swizzle.
    const std::size_t bracket = text.find(']');
    const std::size_t dot = text.find('.', bracket == std::string_view::npos ? 0 : bracket);
    if (dot != std::string_view::npos) {
        result.swizzle = components(lower(text.substr(dot + 1)));
        if (result.swizzle.empty()) throw Problem{"cannot read '" + whole + "'"};
        // A shorter swizzle repeats its last component: .x becomes xxxx and .xy becomes xyyy, so
        // that a swizzled source has four again.
        result.swizzle.resize(4, result.swizzle.back());
        text = text.substr(0, dot);
    }
    if (isPixel1()) {
        if (removeSuffix(text, "_bias"))
            result.suffix = " - 0.5";
        else if (removeSuffix(text, "_bx2"))
            result.suffix = " * 2.0 - 1.0";
        else if (removeSuffix(text, "_x2"))
            result.suffix = " * 2.0";
    }
    result.from = readRegister(text);
    if (result.from.file == 'o' || result.from.file == 's' || result.from.file == 'a') {
        throw Problem{"'" + std::string(text) + "' cannot be read"};
    }
    // ps.2 reads coordinates as plain sources, so the set is noted here; for ps.1 texture() does
    // it.
    if (result.from.file == 't' && m_dialect == Pixel2) m_code.coordinates |= 1u << result.from.number;
    return result;
}

std::string Translator::expression(const Source& source, int row) {
    std::string name = source.from.name;
    if (source.from.file == 'c') {
        int number = source.from.number + row;
        if (number >= count('c')) throw Problem{"the matrix goes beyond the last constant"};
        if (source.from.address.empty()) {
            name = "c[" + std::to_string(number) + "]";
            m_code.constants = std::max(m_code.constants, static_cast<UINT>(number) + 1);
        } else {
            // The address is known only when the shader runs, so every constant may be read.
            // clamp() keeps the index within the array: c[a0.x + 5] of vs.1.1 becomes c[clamp(a0.x
            // + 5, 0, 95)].
            m_code.constants = static_cast<UINT>(count('c'));
            name = "c[clamp(" + source.from.address + " + " + std::to_string(number) + ", 0, " +
                   std::to_string(count('c') - 1) + ")]";
        }
    } else if (row) {
        name = source.from.file + std::to_string(source.from.number + row);
        if (source.from.number + row >= count(source.from.file))
            throw Problem{"the matrix goes beyond the registers"};
    }
    if (!source.swizzle.empty()) name += "." + source.swizzle;
    if (source.suffix.empty() && source.prefix.empty()) return name;
    // The brackets hold the modifiers together when the text is put into a product or gets a
    // component appended: 1-r0_bx2.a gives (1.0 - (r0.wwww * 2.0 - 1.0)).
    return "(" + source.prefix + (source.suffix.empty() ? name : "(" + name + source.suffix + ")") + ")";
}

void Translator::declare(std::string_view name, std::string_view operand) {
    // In pixel shaders a dcl is only checked; what the shader needs is noted where registers are
    // used, so an unused declaration leaves no trace.
    if (m_code.isPixel) {
        if (m_dialect != Pixel2) throw Problem{"dcl needs ps.2.0"};
        std::string_view text = operand.substr(0, operand.find('.'));
        Register declared = readRegister(text);
        bool isSampler = name == "dcl_2d" || name == "dcl_cube";
        if (isSampler != (declared.file == 's') || (!isSampler && name != "dcl")) {
            throw Problem{"'" + std::string(name) + "' of '" + std::string(operand) + "' is not known"};
        }
        return;
    }
    // Cuts off "dcl_". A last digit is the index, so dcl_texcoord3 is texcoord with index 3;
    // without a digit the index is 0.
    std::string_view usage = name.substr(std::min(name.size(), std::size_t(4)));
    int index = 0;
    if (!usage.empty() && usage.back() >= '0' && usage.back() <= '9') {
        index = usage.back() - '0';
        usage.remove_suffix(1);
    }
    const Usage* found = std::find_if(std::begin(usages), std::end(usages),
                                      [&](const Usage& entry) { return entry.name == usage; });
    // Not readRegister(), which would enter the usual element for a register that has none yet.
    std::optional<Register> input = findRegister(operand.substr(0, operand.find('.')));
    if (found == std::end(usages) || !input || input->file != 'v') {
        throw Problem{"'" + std::string(name) + "' of '" + std::string(operand) + "' is not known"};
    }
    // The declaration replaces what is there for the register, be it an earlier dcl or the usual
    // element from a use further up, so that each location stands in the list once.
    std::erase_if(m_code.inputs,
                  [&](const ShaderCode::Input& other) { return other.location == input->number; });
    m_code.inputs.push_back({found->usage, static_cast<BYTE>(index), static_cast<BYTE>(input->number)});
}

void Translator::define(const std::vector<std::string_view>& operands) {
    std::optional<Register> target = operands.size() == 5 ? findRegister(operands[0]) : std::nullopt;
    if (!target || target->file != 'c') throw Problem{"def takes a constant register and four numbers"};
    ShaderCode::Definition definition{static_cast<UINT>(target->number), {}};
    for (int i = 0; i < 4; ++i) {
        std::string_view text = operands[i + 1];
        // from_chars() takes no leading plus and stops before an f, yet the check below wants the
        // end of the text to be reached.
        if (text.starts_with('+')) text.remove_prefix(1);
        if (text.ends_with('f') || text.ends_with('F')) text.remove_suffix(1);
        auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), definition.value[i]);
        // from_chars() also reads inf and nan, which isfinite() keeps out.
        if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(definition.value[i])) {
            throw Problem{"'" + std::string(operands[i + 1]) + "' is not a number"};
        }
    }
    m_code.definitions.push_back(definition);
}

// False means that name is no texture instruction of this dialect, and line() goes on to its
// tables; wrong operands throw instead.
bool Translator::texture(std::string_view name, const std::vector<std::string_view>& operands) {
    auto need = [&](std::size_t count) {
        if (operands.size() != count)
            throw Problem{"'" + std::string(name) + "' takes another number of operands"};
    };
    auto sample = [&](int sampler, const std::string& coordinates, const std::string& bias = "0.0") {
        m_code.samplers |= 1u << sampler;
        return "sample" + std::to_string(sampler) + "(" + coordinates + ", " + bias + ")";
    };
    // In ps.1 one number means three things: tex t1 samples with sampler 1 at texcoord1 and puts
    // the result into t1. As the coordinates have a name of their own, they are not lost when the
    // register is written.
    if (isPixel1() && (name == "tex" || name == "texcoord" || name == "texkill")) {
        need(1);
        Register target = readRegister(operands[0]);
        if (target.file != 't') throw Problem{"'" + std::string(name) + "' takes a texture register"};
        const std::string coordinates = "texcoord" + std::to_string(target.number);
        m_code.coordinates |= 1u << target.number;
        if (name == "tex") {
            assign(operands[0], sample(target.number, coordinates), {}, false);
        } else if (name == "texcoord") {
            assign(operands[0], "vec4(clamp(" + coordinates + ".xyz, 0.0, 1.0), 1.0)", {}, false);
        } else {
            discardBelowZero(coordinates);
        }
        return true;
    }
    if (m_dialect == Pixel2 && name == "texkill") {
        need(1);
        discardBelowZero(expression(source(operands[0])));
        return true;
    }
    if (m_dialect == Pixel2 && (name == "texld" || name == "texldp" || name == "texldb")) {
        need(3);
        Register sampler = readRegister(operands[2]);
        if (sampler.file != 's') throw Problem{"'" + std::string(name) + "' takes a sampler last"};
        const std::string coordinates = expression(source(operands[1])), last = coordinates + ".w";
        // texldp divides by w before sampling, while texldb hands w over as the bias.
        const std::string value = name == "texldp"   ? sample(sampler.number, coordinates + " / " + last)
                                  : name == "texldb" ? sample(sampler.number, coordinates, last)
                                                     : sample(sampler.number, coordinates);
        assign(operands[0], value, {}, false);
        return true;
    }
    return false;
}

void Translator::discardBelowZero(const std::string& coordinates) {
    m_code.glsl += "if (any(lessThan(" + coordinates + ".xyz, vec3(0.0)))) discard;\n";
    // glsl no longer ends with the last assignment, so a "+" after this must find nothing to cut
    // off.
    m_pairable.clear();
}

// Modifiers are "_x2", "_sat" and the like.
void Translator::assign(std::string_view target, std::string value, std::string_view modifiers,
                        bool isPaired) {
    // Applied from left to right, each around the value so far: _x2_sat doubles and then clamps.
    while (!modifiers.empty()) {
        modifiers.remove_prefix(1);
        std::string_view modifier = modifiers.substr(0, modifiers.find('_'));
        modifiers.remove_prefix(modifier.size());
        if (modifier == "sat")
            value = "clamp(" + value + ", 0.0, 1.0)";
        else if (isPixel1() && modifier == "x2")
            value = "(" + value + ") * 2.0";
        else if (isPixel1() && modifier == "x4")
            value = "(" + value + ") * 4.0";
        else if (isPixel1() && modifier == "d2")
            value = "(" + value + ") * 0.5";
        else if (m_dialect != Pixel2 || modifier != "pp") {
            throw Problem{"'_" + std::string(modifier) + "' is not known here"};
        }
    }
    std::size_t dot = target.find('.');
    std::string mask = dot == std::string_view::npos ? "xyzw" : components(lower(target.substr(dot + 1)));
    Register to = readRegister(trim(target.substr(0, dot)));
    bool isWritable = to.file == 'r' || to.file == 'o' || to.file == 'a' || (to.file == 't' && isPixel1());
    if (!isMask(mask) || !isWritable) throw Problem{"'" + std::string(target) + "' cannot be written"};
    // a0 holds whole numbers: 1.7 becomes 1 in vs.1 and, with the half added, 2 in vs.2.
    if (to.file == 'a') value = "ivec4(floor(" + value + (m_dialect == Vertex2 ? " + 0.5))" : "))");

    // Both halves of a pair read the registers as they were before it.
    const std::string type = to.file == 'a' ? "ivec4 " : "vec4 ";
    const std::string write = to.name + "." + mask + " = ";
    if (isPaired) {
        if (m_pairable.empty()) throw Problem{"there is no instruction to pair with"};
        // The first half is taken off the end and put back inside a block that has computed the
        // second value before it. So the second value is computed, the first half runs, and only
        // then is the second value written.
        m_code.glsl.resize(m_code.glsl.size() - m_pairable.size());
        m_code.glsl += "{ vec4 second = " + value + "; " + m_pairable + write + "second." + mask + "; }\n";
        // A pair has two halves; another "+" after it finds nothing and is refused.
        m_pairable.clear();
    } else {
        // The value is a full vector and the mask picks from it: mov r0.xy, c1 gives { vec4 value
        // = c[1]; r0.xy = value.xy; }. The braces let the next statement use the name "value"
        // again.
        m_pairable = "{ " + type + "value = " + value + "; " + write + "value." + mask + "; }\n";
        m_code.glsl += m_pairable;
    }
}

void Translator::line(std::string_view text) {
    // The first line with text has to be the version; nothing else can be read before m_dialect is
    // known.
    if (!m_hasVersion) return version(text);
    bool isPaired = text.starts_with('+');
    if (isPaired) text = trim(text.substr(1));
    if (isPaired && !isPixel1()) throw Problem{"only ps.1 pairs instructions"};

    std::size_t nameEnd = std::min(text.find_first_of(" \t"), text.size());
    const std::string opcode = lower(text.substr(0, nameEnd));
    std::vector<std::string_view> operands;
    for (std::string_view rest = trim(text.substr(nameEnd)); !rest.empty();) {
        std::size_t comma = std::min(rest.find(','), rest.size());
        operands.push_back(trim(rest.substr(0, comma)));
        rest = comma == rest.size() ? std::string_view() : rest.substr(comma + 1);
        // This finds the gap in "mov r0,,c1". After a trailing comma the loop just ends, and the
        // count of operands is checked later.
        if (operands.back().empty()) throw Problem{"an operand is missing"};
    }
    if (opcode == "nop") return;
    if (opcode == "def") return define(operands);
    if (opcode == "dcl" || opcode.starts_with("dcl_")) {
        if (operands.size() != 1) throw Problem{"dcl takes one register"};
        return declare(opcode, operands[0]);
    }
    std::string_view name = std::string_view(opcode).substr(0, opcode.find('_'));
    std::string_view modifiers = std::string_view(opcode).substr(name.size());
    if (texture(name, operands)) return;

    for (const Matrix& matrix : matrices) {
        if (name != matrix.name || !(m_dialect & late)) continue;
        if (operands.size() != 3) throw Problem{"'" + std::string(name) + "' takes 3 operands"};
        Source vector = source(operands[1]), first = source(operands[2]);
        if (first.from.file != 'c' && first.from.file != 'r') throw Problem{"a matrix stands in constants"};
        std::string value = "vec4(";
        // m4x3 r0, v0, c4 becomes three dot products of v0 with c[4], c[5] and c[6]; the fourth
        // component is 0.0 and is written too unless the target has a mask.
        for (int row = 0; row < 4; ++row) {
            if (row) value += ", ";
            value += row >= matrix.rows
                         ? "0.0"
                         : "dot(" + expression(vector) + "." + std::string(matrix.columns) + ", " +
                               expression(first, row) + "." + std::string(matrix.columns) + ")";
        }
        return assign(operands[0], value + ")", modifiers, isPaired);
    }
    // Operands after the angle are accepted and left unread, since cos() and sin() need no
    // constants. The cosine goes to x and the sine to y.
    if ((m_dialect & (Vertex2 | Pixel2)) && name == "sincos" && operands.size() >= 2) {
        const std::string angle = expression(source(operands[1])) + ".x";
        return assign(operands[0], "vec4(cos(" + angle + "), sin(" + angle + "), 0.0, 0.0)", modifiers,
                      isPaired);
    }
    // From here on mova is mov; the rounding comes from assign() when the target is a0.
    if (m_dialect == Vertex2 && name == "mova") name = "mov";
    for (const Instruction& instruction : instructions) {
        if (name != instruction.name || !(m_dialect & instruction.dialects)) continue;
        if (operands.size() != static_cast<std::size_t>(instruction.sources) + 1) {
            throw Problem{"'" + std::string(name) + "' takes " + std::to_string(instruction.sources + 1) +
                          " operands"};
        }
        std::string value;
        for (std::size_t i = 0; i < instruction.glsl.size(); ++i) {
            // $1 is operands[2], because operands[0] is the target. A source that stands twice in
            // the text is read twice, which notes the same uses again and no more.
            if (instruction.glsl[i] == '$')
                value += expression(source(operands[instruction.glsl[++i] - '0' + 1]));
            else
                value += instruction.glsl[i];
        }
        return assign(operands[0], value, modifiers, isPaired);
    }
    throw Problem{"instruction '" + opcode + "' is not known here"};
}

void Translator::translate(std::string_view text, std::string& errors) {
    // Empty lines count too, so that the numbers fit the source, whose line breaks the
    // preprocessor has kept.
    for (int number = 1; !text.empty(); ++number) {
        std::size_t length = std::min(text.find('\n'), text.size());
        std::string_view current = trim(text.substr(0, length));
        text.remove_prefix(std::min(length + 1, text.size()));
        if (current.empty()) continue;
        try {
            line(current);
        } catch (const Problem& problem) {
            errors += "(" + std::to_string(number) + "): " + problem.text + "\n";
            // Without a version no other line can be judged, so this one error ends the run.
            if (!m_hasVersion) return;
        }
    }
    if (!m_hasVersion) errors += "(1): the shader is empty\n";
}

} // namespace

std::shared_ptr<const ShaderCode> translateShader(std::string_view text, std::string& errors) {
    static unsigned lastId = 0;
    auto code = std::make_shared<ShaderCode>();
    // Gathered apart, because errors may hold text from before, which must not make this shader
    // fail.
    std::string found;
    Translator(*code).translate(text, found);
    errors += found;
    if (!found.empty()) return nullptr;
    // Only shaders without errors get a number, and counting starts at 1, so 0 stays free.
    code->id = ++lastId;
    return code;
}

} // namespace direct3d
