/*
 * Picks the machine to report: a pretended one first, then plain defaults while there is no
 * window, and otherwise what Look gathers once from the device and the system.
 */
#include "engine/device/Machine.h"

#include <SDL.h>
#include <epoxy/gl.h>

#include <optional>
#include <thread>

#include "base/PerRun.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "engine/device/Device.h"

namespace {

PerRun<std::optional<Machine>> pretended;

// Some drivers tell, each in its own way; in kilobytes.
int VideoMemory() {
  constexpr GLenum Whole = 0x9047, Free = 0x87FC;
  // Four places, as the second query writes four numbers; only the first is used. Without either
  // extension it stays 0, for unknown.
  GLint kilobytes[4] = {};
  if (epoxy_has_gl_extension("GL_NVX_gpu_memory_info")) {
    glGetIntegerv(Whole, kilobytes);
  } else if (epoxy_has_gl_extension("GL_ATI_meminfo")) {
    glGetIntegerv(Free, kilobytes);
  }
  return kilobytes[0] / 1024;
}

Machine Look() {
  Machine found;
  found.chip = Device::Capabilities().name;
  found.model = Text::Trim(Files::Read("/sys/devices/virtual/dmi/id/product_name").value_or(""));
  found.memory = SDL_GetSystemRAM();
  found.videoMemory = VideoMemory();
  found.cores = static_cast<int>(std::thread::hardware_concurrency());
#if defined(__ANDROID__) || (defined(__APPLE__) && TARGET_OS_IPHONE)
  found.mobile = true;
#endif
#ifdef __APPLE__
  found.apple = true;
#endif
  return found;
}

}  // namespace

const Machine& Machine::Here() {
  static const Machine plain;
  if (*pretended) return **pretended;
  if (!Device::Window()) return plain;
  // Stands after the window check, so that a call before the window opens doesn't settle the
  // answer for good.
  static const Machine here = Look();
  return here;
}

void Machine::Pretend(Machine machine) { pretended = std::optional(std::move(machine)); }
