/*
 * Writes the GLSL fragment shader for a PixelKey. pixelText puts the parts in order: the common
 * declarations, the inputs and samplers in use, then main with either the stages of the key or a
 * translated pixel shader, followed by the alpha test and the fog. The parts meet through names in
 * the text, such as texel0, current and colour, so a name changed in one function has to change in
 * the others.
 */
#include "platform/direct3d/ProgramKey.h"
#include "platform/direct3d/States.h"

namespace direct3d {

namespace {

constexpr std::string_view declarations = R"(#version 330 core
uniform vec4 textureFactor;
uniform vec4 stageConstant[8];
uniform vec4 bumpMatrix[8];
uniform vec2 bumpLuminance[8];
uniform vec4 fogColour;
uniform vec4 fogRange;
uniform float alphaReference;
in vec4 diffuse;
in vec4 specular;
in float fog;
out vec4 colour;
)";

std::string number(int value) { return std::to_string(value); }

// sample0 to sample15 hide what is bound from the texts that call them. The bias blurs the picture, or
// sharpens it below 0.
std::string samplerText(int unit, BYTE sampler) {
    const std::string index = number(unit);
    const std::string head = "vec4 sample" + index + "(vec4 t, float bias) { return ";
    if (sampler == PixelKey::Unbound) return head + "vec4(0.0, 0.0, 0.0, 1.0); }\n";
    // A cube map takes three coordinates and wins over both divisions. Unit 1 with DividedByFourth
    // alone gives a sample1 that returns texture(sampler1, t.xy / t.w, bias).
    std::string coordinates = sampler & PixelKey::Cube              ? "t.xyz"
                              : sampler & PixelKey::DividedByThird  ? "t.xy / t.z"
                              : sampler & PixelKey::DividedByFourth ? "t.xy / t.w"
                                                                    : "t.xy";
    return "uniform sampler" + std::string(sampler & PixelKey::Cube ? "Cube" : "2D") + " sampler" + index +
           ";\n" + head + "texture(sampler" + index + ", " + coordinates + ", bias); }\n";
}

std::string argument(BYTE code, int stage) {
    std::string value;
    switch (code & D3DTA_SELECTMASK) {
    case D3DTA_DIFFUSE:
        value = "diffuse";
        break;
    case D3DTA_TEXTURE:
        value = "texel" + number(stage);
        break;
    case D3DTA_TFACTOR:
        value = "textureFactor";
        break;
    case D3DTA_SPECULAR:
        value = "specular";
        break;
    case D3DTA_TEMP:
        value = "temporary";
        break;
    case D3DTA_CONSTANT:
        value = "stageConstant[" + number(stage) + "]";
        break;
    default:
        value = "current";
        break;
    }
    if (code & D3DTA_ALPHAREPLICATE) value += ".aaaa";
    // The brackets matter because operation may append .a or .rgb to the result. A texture on
    // stage 0 with both modifiers gives (1.0 - texel0.aaaa).
    if (code & D3DTA_COMPLEMENT) value = "(1.0 - " + value + ")";
    return value;
}

// Of four components; the caller takes the colour or the alpha.
std::string operation(BYTE code, const std::array<BYTE, 3>& arguments, int stage) {
    const std::string a0 = argument(arguments[0], stage), a1 = argument(arguments[1], stage),
                      a2 = argument(arguments[2], stage);
    auto clamped = [](const std::string& value) { return "clamp(" + value + ", 0.0, 1.0)"; };
    // mix returns its first argument at 0 and its second at 1, so share is the part of a1: 0.25
    // takes a quarter of a1 and three quarters of a2.
    auto blended = [&](const std::string& share) { return "mix(" + a2 + ", " + a1 + ", " + share + ")"; };
    switch (code) {
    case D3DTOP_SELECTARG1:
        return a1;
    case D3DTOP_SELECTARG2:
        return a2;
    case D3DTOP_MODULATE:
        return a1 + " * " + a2;
    case D3DTOP_MODULATE2X:
        return clamped(a1 + " * " + a2 + " * 2.0");
    case D3DTOP_MODULATE4X:
        return clamped(a1 + " * " + a2 + " * 4.0");
    case D3DTOP_ADD:
        return clamped(a1 + " + " + a2);
    case D3DTOP_ADDSIGNED:
        return clamped(a1 + " + " + a2 + " - 0.5");
    case D3DTOP_ADDSIGNED2X:
        return clamped("(" + a1 + " + " + a2 + " - 0.5) * 2.0");
    case D3DTOP_SUBTRACT:
        return clamped(a1 + " - " + a2);
    case D3DTOP_ADDSMOOTH:
        return clamped(a1 + " + " + a2 + " * (1.0 - " + a1 + ")");
    case D3DTOP_BLENDDIFFUSEALPHA:
        return blended("diffuse.a");
    case D3DTOP_BLENDTEXTUREALPHA:
        return blended("texel" + number(stage) + ".a");
    case D3DTOP_BLENDFACTORALPHA:
        return blended("textureFactor.a");
    case D3DTOP_BLENDCURRENTALPHA:
        return blended("current.a");
    case D3DTOP_BLENDTEXTUREALPHAPM:
        return clamped(a1 + " + " + a2 + " * (1.0 - texel" + number(stage) + ".a)");
    case D3DTOP_MODULATEALPHA_ADDCOLOR:
        return clamped(a1 + " + " + a1 + ".a * " + a2);
    case D3DTOP_MODULATECOLOR_ADDALPHA:
        return clamped(a1 + " * " + a2 + " + " + a1 + ".a");
    case D3DTOP_MODULATEINVALPHA_ADDCOLOR:
        return clamped("(1.0 - " + a1 + ".a) * " + a2 + " + " + a1);
    case D3DTOP_MODULATEINVCOLOR_ADDALPHA:
        return clamped("(1.0 - " + a1 + ") * " + a2 + " + " + a1 + ".a");
    case D3DTOP_DOTPRODUCT3:
        // The factor 4 is 2 * 2, for stretching both arguments from 0..1 to -1..1. Two arguments
        // of (1.0, 0.5, 0.5) give 4 * 0.25 = 1, in all four components.
        return clamped("vec4(4.0 * dot(" + a1 + ".rgb - 0.5, " + a2 + ".rgb - 0.5))");
    case D3DTOP_MULTIPLYADD:
        return clamped(a0 + " + " + a1 + " * " + a2);
    case D3DTOP_LERP:
        return "mix(" + a2 + ", " + a1 + ", " + a0 + ")";
    default:
        // A disabled alpha operation ends here and keeps the alpha that current has.
        return "current";
    }
}

// Handles the stages in order up to the first without a colour operation. A stage with a sampler
// reads its own texcoord, so the key's coordinates must have the bit of that stage or the text
// does not compile.
std::string stagesText(const PixelKey& key) {
    std::string text = "    vec4 current = diffuse, temporary = vec4(0.0);\n";
    bool isBumped = false; // by the stage before
    for (int i = 0; i < 8 && key.stages[i].colourOperation; ++i) {
        const PixelKey::Stage& stage = key.stages[i];
        const std::string index = number(i), before = number(i - 1), texel = "texel" + index;
        if (key.samplers[i]) {
            text += "    vec4 " + texel + " = sample" + index + "(texcoord" + index;
            // The texel of the stage before shifts the coordinates: x 0.5 and y 0 with a
            // bumpMatrix.xy of (0.1, 0) move them by (0.05, 0).
            if (isBumped) {
                text += " + vec4(texel" + before + ".x * bumpMatrix[" + before + "].xy + texel" + before +
                        ".y * bumpMatrix[" + before + "].zw, 0.0, 0.0)";
            }
            text += ", 0.0);\n";
            if (isBumped && key.stages[i - 1].colourOperation == D3DTOP_BUMPENVMAPLUMINANCE) {
                text += "    " + texel + ".rgb *= clamp(texel" + before + ".z * bumpLuminance[" + before +
                        "].x + bumpLuminance[" + before + "].y, 0.0, 1.0);\n";
            }
        } else {
            text += "    vec4 " + texel + " = vec4(0.0, 0.0, 0.0, 1.0);\n";
        }
        isBumped =
            stage.colourOperation == D3DTOP_BUMPENVMAP || stage.colourOperation == D3DTOP_BUMPENVMAPLUMINANCE;
        // A bump stage assigns nothing: its texel serves the next stage, and current passes
        // through.
        if (isBumped) continue;
        const std::string colour = operation(stage.colourOperation, stage.colourArguments, i);
        std::string value = "(" + colour + ")";
        if (stage.colourOperation != D3DTOP_DOTPRODUCT3) { // which sets the alpha too
            // The brackets make .rgb and .a apply to the whole expression. Texture times diffuse
            // on stage 0, with the texture's alpha selected, becomes vec4((texel0 * diffuse).rgb,
            // (texel0).a).
            value = "vec4(" + value + ".rgb, (" + operation(stage.alphaOperation, stage.alphaArguments, i) +
                    ").a)";
        }
        text += std::string("    ") + (stage.toTemporary ? "temporary" : "current") + " = " + value + ";\n";
    }
    text += "    colour = current;\n";
    if (key.addsSpecular) text += "    colour.rgb = clamp(colour.rgb + specular.rgb, 0.0, 1.0);\n";
    return text;
}

// The text stands inside main, so the registers are local variables, set to zero because GLSL
// leaves them undefined otherwise. Major version 1 has r0 and r1 and leaves its colour in r0;
// other versions have r0 to r11 and leave it in oc0.
std::string shaderText(const ShaderCode& shader) {
    std::string text;
    const bool isFirst = shader.major == 1;
    for (int i = 0; i < (isFirst ? 2 : 12); ++i) text += "vec4 r" + number(i) + " = vec4(0.0);\n";
    for (int i = 0; i < 4 && isFirst; ++i) text += "vec4 t" + number(i) + " = vec4(0.0);\n";
    text += "vec4 oc0 = vec4(0.0), odepth = vec4(0.0);\n";
    text += shader.glsl;
    text += isFirst ? "colour = r0;\n" : "colour = oc0;\n";
    // Without this condition the zero in odepth would replace the depth of every pixel of a shader
    // that sets none. The search relies on the translated text naming a component after odepth.
    if (shader.glsl.find("odepth.") != std::string::npos) text += "gl_FragDepth = odepth.x;\n";
    return text;
}

// The factor is the share of the colour that stays, so 1 means no fog. gl_FragCoord.w holds 1 / w,
// and its reciprocal is w again. With the low two bits 0 the factor is the fog input that comes
// from the vertices.
std::string fogText(BYTE fog) {
    const std::string depth = fog & PixelKey::ByDepth ? "gl_FragCoord.z" : "(1.0 / gl_FragCoord.w)";
    std::string factor = "fog";
    switch (fog & 3) {
    case D3DFOG_EXP:
        factor = "clamp(exp(-" + depth + " * fogRange.z), 0.0, 1.0)";
        break;
    case D3DFOG_EXP2:
        factor = "clamp(exp(-pow(" + depth + " * fogRange.z, 2.0)), 0.0, 1.0)";
        break;
    case D3DFOG_LINEAR:
        // With y 100 and w 0.02, a depth of 75 gives (100 - 75) * 0.02 = 0.5.
        factor = "clamp((fogRange.y - " + depth + ") * fogRange.w, 0.0, 1.0)";
        break;
    default:
        break;
    }
    return "    colour.rgb = mix(fogColour.rgb, colour.rgb, " + factor + ");\n";
}

std::string alphaTestText(BYTE comparison) {
    // Alpha is compared as the byte that it would be stored as.
    constexpr std::string_view fails[] = {"true", ">=", "!=", ">", "<=", "==", "<"};
    if (comparison == D3DCMP_NEVER) return "    discard;\n";
    // The table holds the opposite of each comparison, from D3DCMP_NEVER on. It has no entry for
    // D3DCMP_ALWAYS, so the key must hold 0 instead. The reference is on the scale of 0 to 255:
    // alpha 0.5 becomes 128, which D3DCMP_GREATEREQUAL keeps at a reference of 128.
    return "    if (floor(clamp(colour.a, 0.0, 1.0) * 255.0 + 0.5) " + std::string(fails[comparison - 1]) +
           " alphaReference) discard;\n";
}

} // namespace

std::string pixelText(const PixelKey& key, const ShaderCode* shader) {
    std::string text(declarations);
    for (int set = 0; set < 8; ++set) {
        if (key.coordinates >> set & 1) text += "in vec4 texcoord" + number(set) + ";\n";
    }
    for (int unit = 0; unit < 16; ++unit) {
        // For a shader its own sampler bits decide, so a unit that it reads with nothing bound
        // still gets its function.
        if (shader ? shader->samplers >> unit & 1 : key.samplers[unit] != PixelKey::Unbound) {
            text += samplerText(unit, key.samplers[unit]);
        }
    }
    if (shader) {
        if (shader->constants)
            text += "uniform vec4 pixelConstant[" + std::to_string(shader->constants) + "];\n";
        text += "#define c pixelConstant\n#define v0 diffuse\n#define v1 specular\n";
        // Here t0 to t7 are the inputs themselves. For version 1 shaderText declares variables t0
        // to t3, which these macros would rename to the inputs, so they are left out there.
        for (int set = 0; set < 8 && shader->major > 1; ++set) {
            text += "#define t" + number(set) + " texcoord" + number(set) + "\n";
        }
    }
    text += "void main() {\n";
    text += shader ? shaderText(*shader) : stagesText(key);
    if (key.alphaTest) text += alphaTestText(key.alphaTest);
    if (key.fog) text += fogText(key.fog);
    return text + "}\n";
}

} // namespace direct3d
