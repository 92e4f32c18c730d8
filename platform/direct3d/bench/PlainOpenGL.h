#pragma once

#include <epoxy/gl.h>

#include <utility>

// What benchmarks measure against: OpenGL's own calls, as a program makes them that knows what it draws.
namespace plain {

// A picture with depth, to be drawn into from now on.
inline void makeTarget(int width, int height) {
    GLuint targets[2], framebuffer;
    glGenTextures(2, targets);
    glBindTexture(GL_TEXTURE_2D, targets[0]);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, width, height, 0, GL_BGRA, GL_UNSIGNED_BYTE, nullptr);
    glBindTexture(GL_TEXTURE_2D, targets[1]);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH24_STENCIL8, width, height, 0, GL_DEPTH_STENCIL,
                 GL_UNSIGNED_INT_24_8, nullptr);
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, targets[0], 0);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_TEXTURE_2D, targets[1], 0);
}

// Triangles with a picture on them.
inline constexpr const char *VertexText = R"(#version 330 core
    uniform mat4 toClip;
    layout(location = 0) in vec3 position;
    layout(location = 1) in vec2 coordinates;
    out vec2 uv;
    void main() { gl_Position = toClip * vec4(position, 1.0); uv = coordinates; })",
                            *PixelText = R"(#version 330 core
    uniform sampler2D picture;
    in vec2 uv;
    out vec4 colour;
    void main() { colour = texture(picture, uv); })";

// In use from now on.
inline GLuint makeProgram(const char* vertexText, const char* pixelText) {
    const GLuint program = glCreateProgram();
    for (const auto& [type, text] :
         {std::pair(GL_VERTEX_SHADER, vertexText), {GL_FRAGMENT_SHADER, pixelText}}) {
        const GLuint shader = glCreateShader(type);
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    glUseProgram(program);
    return program;
}

} // namespace plain
