/*
 * Builds a device program by compiling one source text twice, once for each stage, and sets its
 * uniforms. The constructor reads the file and hands it to FromSource, which compiles, links and
 * returns the result; a failure at any step goes to the log and leaves the handle at 0. The
 * setters name their program directly, so it needn't be the one in use.
 */
#include "engine/device/GpuProgram.h"

#include <epoxy/gl.h>

#include <vector>

#include "base/Log.h"
#include "base/data/Assets.h"
#include "engine/device/Device.h"

namespace {

// Defines what one family of the shading language has and the other lacks, so that one source serves both.
std::string Preamble(bool fragment) {
  // The version has to come before all else in the text. ES has no default precision for shadow
  // samplers and a low one for the other two, so all are raised here.
  std::string text = Device::Capabilities().es ? "#version 310 es\nprecision highp float;\nprecision highp int;\n"
                                                 "precision highp sampler2D;\nprecision highp sampler2DShadow;\n"
                                                 "precision highp samplerCube;\n"
                                               : "#version 450 core\n";
  text += fragment ? "#define FRAGMENT 1\n#define VARYING in\n#define OUTPUT layout(location = 0) out\n"
                   : "#define VERTEX 1\n#define VARYING out\n";
  return text;
}

GLuint Compile(const std::string& name, const std::string& source, std::span<const std::string> words, bool fragment) {
  std::string text = Preamble(fragment);
  for (const std::string& word : words) text += "#define " + word + " 1\n";
  // Counts lines from 1 again after the preamble and the words, so that the numbers in the
  // compiler's messages fit the file.
  text += "#line 1\n" + source;
  GLuint shader = glCreateShader(fragment ? GL_FRAGMENT_SHADER : GL_VERTEX_SHADER);
  const char* pointer = text.c_str();
  glShaderSource(shader, 1, &pointer, nullptr);
  glCompileShader(shader);
  GLint works;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &works);
  if (works) return shader;
  char why[2000] = "";
  glGetShaderInfoLog(shader, sizeof why, nullptr, why);
  Log::Error("[Device] Shader " + name + (fragment ? ", fragments: " : ", vertices: ") + why);
  glDeleteShader(shader);
  return 0;
}

}  // namespace

GpuProgram::GpuProgram(const std::string& file, std::initializer_list<std::string> words) {
  std::optional<std::string> source = Assets::Read("shaders/" + file + ".glsl");
  if (!source) {
    Log::Error("[Device] Shader " + file + " is missing");
    return;
  }
  *this = FromSource(file, *source, words);
}

GpuProgram GpuProgram::FromSource(const std::string& name, const std::string& source,
                                  std::span<const std::string> words) {
  Device::Open();
  GpuProgram program;
  // If the vertices fail, the fragments aren't tried, so a mistake in code that both share is
  // logged once.
  GLuint vertex = Compile(name, source, words, false), fragment = vertex ? Compile(name, source, words, true) : 0;
  if (fragment) {
    GLuint handle = glCreateProgram();
    glAttachShader(handle, vertex);
    glAttachShader(handle, fragment);
    glLinkProgram(handle);
    GLint works;
    glGetProgramiv(handle, GL_LINK_STATUS, &works);
    if (works) {
      program.handle_ = handle;
    } else {
      char why[2000] = "";
      glGetProgramInfoLog(handle, sizeof why, nullptr, why);
      Log::Error("[Device] Shader " + name + ": " + why);
      glDeleteProgram(handle);
    }
  }
  // The device ignores 0 here and keeps an attached shader until its program is deleted, so this
  // suits success and failure alike.
  glDeleteShader(vertex);
  glDeleteShader(fragment);
  return program;
}

GpuProgram::~GpuProgram() {
  if (!handle_) return;
  // Comes first, since the device may give the same number to a later program.
  Device::ForgetProgram(handle_);
  glDeleteProgram(handle_);
}

int GpuProgram::Find(const char* uniform) const { return handle_ ? glGetUniformLocation(handle_, uniform) : -1; }

void GpuProgram::Set(int uniform, int value) const { glProgramUniform1i(handle_, uniform, value); }
void GpuProgram::Set(int uniform, float value) const { glProgramUniform1f(handle_, uniform, value); }
void GpuProgram::Set(int uniform, Vector2 value) const { glProgramUniform2f(handle_, uniform, value.x, value.y); }
void GpuProgram::Set(int uniform, Vector4 value) const {
  glProgramUniform4f(handle_, uniform, value.x, value.y, value.z, value.w);
}
void GpuProgram::Set(int uniform, const Matrix4& value) const {
  glProgramUniformMatrix4fv(handle_, uniform, 1, GL_FALSE, value.m.data());
}
void GpuProgram::Set(int uniform, std::span<const Vector4> values) const {
  // The size counts whole vectors, not floats: three of them fill three elements of the array.
  glProgramUniform4fv(handle_, uniform, static_cast<GLsizei>(values.size()), &values.data()->x);
}

void GpuProgram::SetBlock(const char* block, int binding) const {
  GLuint index = handle_ ? glGetUniformBlockIndex(handle_, block) : GL_INVALID_INDEX;
  // A block that the program doesn't have yields no index and is passed over.
  if (index != GL_INVALID_INDEX) glUniformBlockBinding(handle_, index, static_cast<GLuint>(binding));
}
