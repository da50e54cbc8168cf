/*
 * Opens an OpenGL context, with or without a window, and draws, clears and reads through it. One
 * Context records what is set, so that setters can skip calls that change nothing; the record has
 * to match OpenGL, which is why deleted handles must be forgotten. A target, state, program and
 * arrays are set before Draw, which marks the target as drawn, and Present copies the screen's
 * target to the window. Share gives other threads a second context. Whatever goes through Now
 * opens a headless context if there is none, so OpenWindow has to come first.
 */
#include "engine/device/Device.h"

#include <SDL.h>
#include <epoxy/egl.h>
#ifdef __GLIBC__
#include <malloc.h>
#endif
#include <epoxy/gl.h>

#include <mutex>

#include "base/Log.h"
#include "engine/device/GpuProgram.h"
#include "engine/device/RenderTarget.h"
#include "engine/device/ScreenPart.h"
#include "engine/device/TextureUpload.h"

namespace {

// The last of these is the one that Select binds to.
constexpr int Units = 16;

// A picture on its way back from the device: the fence tells when the buffer is filled, and the
// age counts the calls of DeliverReads it has waited through.
struct Reading {
  GLuint buffer;
  GLsync done;
  int width, height, age = 0;
  Action<Pixels&, bool> answer;
};

// Everything that is set in the context, to spare it what it already knows.
struct Context {
  SDL_Window* window = nullptr;
  void* windowContext = nullptr;
  Device::Limits limits;

  Own<RenderTarget> screen;
  int screenWidth = 1280, screenHeight = 720, screenSamples = 4;

  bool fresh = false;  // the screen's picture has not been shown yet

  Own<RenderTarget> target;
  PixelRect viewport;
  std::optional<PixelRect> clip, scissor;  // as asked for; as set, within the part of the screen
  DrawState state;
  // A new context has these switched off, so the records start out true.
  bool mirrored = false, blending = false, depthTest = false, culling = false, stencil = false;
  // 0 stands for nothing bound, or no longer known: the next real handle differs from it and is
  // bound.
  GLuint program = 0, arrays = 0, textures[Units] = {};
  int unit = 0;
  std::vector<Reading> readings, ready;

  void NoteDrawn();  // into the target
};
Context* context = nullptr;

Context& Now() {
  if (!context) [[unlikely]]
    Device::Open();
  return *context;
}

void Switch(GLenum what, bool on, bool& known) {
  if (known == on) return;
  known = on;
  on ? glEnable(what) : glDisable(what);
}

constexpr EGLint DesktopContext[] = {
    EGL_CONTEXT_MAJOR_VERSION,           4,       EGL_CONTEXT_MINOR_VERSION, 5, EGL_CONTEXT_OPENGL_PROFILE_MASK,
    EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT, EGL_NONE};
constexpr EGLint SmallContext[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 1, EGL_NONE};

// A display server may be missing, a screen may be missing: this way needs neither.
bool OpenHeadless(bool es) {
  // The display is looked for once; the second try, for OpenGL ES, uses the same one, or the same
  // failure.
  static EGLDisplay display = [] {
    EGLDisplay found = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    return found != EGL_NO_DISPLAY && eglInitialize(found, nullptr, nullptr) ? found : EGL_NO_DISPLAY;
  }();
  // The API bound here decides what kind of context eglCreateContext makes, so this comes first.
  if (display == EGL_NO_DISPLAY || !eglBindAPI(es ? EGL_OPENGL_ES_API : EGL_OPENGL_API)) return false;
  // Surface type 0 asks for no kind of surface; left out, EGL would demand one that can draw to
  // windows.
  const EGLint wanted[] = {EGL_SURFACE_TYPE, 0, EGL_RENDERABLE_TYPE, es ? EGL_OPENGL_ES3_BIT : EGL_OPENGL_BIT,
                           EGL_NONE};
  EGLConfig config;
  EGLint found = 0;
  if (!eglChooseConfig(display, wanted, &config, 1, &found) || !found) return false;
  EGLContext made = eglCreateContext(display, config, EGL_NO_CONTEXT, es ? SmallContext : DesktopContext);
  return made != EGL_NO_CONTEXT && eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, made);
}

// This is the name of Mesa's software renderer. The limits have to be filled in before this is
// asked.
bool InSoftware() { return context->limits.name.find("llvmpipe") != std::string::npos; }

// Needs the new context to be current. It asks for the limits, then brings OpenGL to what the
// records in Context say.
void Begin(bool es) {
  Context& now = *context;
  Device::Limits& can = now.limits;
  can.es = es;
  // Desktop OpenGL 4.5 includes BC7, while OpenGL ES has it as an extension; ETC2 is part of
  // OpenGL ES 3.
  TextureUpload::packing =
      !es || epoxy_has_gl_extension("GL_EXT_texture_compression_bptc") ? Packing::Bc7 : Packing::Etc2;
  can.name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &can.textureSize);
  glGetIntegerv(GL_MAX_UNIFORM_BLOCK_SIZE, &can.uniformBytes);
  glGetIntegerv(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT, &can.blockStep);
  glGetIntegerv(GL_MAX_SAMPLES, &can.samples);
  if (epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic")) {
    glGetIntegerv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &can.anisotropy);
  }
  // A large floor, read so in software, takes many seconds a picture.
  if (InSoftware()) can.anisotropy = 1;
#ifdef __GLIBC__
  // Drawing in software takes and gives back many megabytes within each frame: keep them from the system.
  if (InSoftware()) {
    mallopt(M_MMAP_THRESHOLD, 512 << 20);
    // Free memory at the top of the heap goes back to the system only beyond 512 MiB.
    mallopt(M_TRIM_THRESHOLD, 512 << 20);
    // Whenever the heap grows, it takes 32 MiB more than needed, so that it has to grow less
    // often.
    mallopt(M_TOP_PAD, 32 << 20);
  }
#endif
  // OpenGL ES 3 filters across the edges of a cube anyway and doesn't know this switch.
  if (!es) glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
  // Rows are packed without gaps: one of three RGB pixels takes 9 bytes, where the default
  // alignment of 4 would expect 12.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  // Fits the record, in which mirrored starts as false.
  glFrontFace(GL_CW);
  // Meshes without colours are white.
  for (GLuint location = 0; location < 16; ++location) glVertexAttrib4f(location, 0, 0, 0, 1);
  glVertexAttrib4f(3, 1, 1, 1, 1);
  // Compare::Never is not what a new context has: the first state with another test differs from
  // this record and so sets the depth function.
  now.state = {Factor::One, Factor::Zero, Compare::Never, true, Faces::Both};
}

// A second context beside the main one, for one thread at a time.
struct Sharing {
  // A context can be current on one thread at a time, so Share holds this for as long as the work
  // lasts.
  std::mutex lock;
  EGLDisplay display = EGL_NO_DISPLAY;
  // While main is EGL_NO_CONTEXT, nothing is shared: Prepare left it so, or Enter has given up.
  EGLContext main = EGL_NO_CONTEXT, own = EGL_NO_CONTEXT;
  bool es = false;

  void Prepare(bool small) {
    // There, each context looks through what the others are about to draw, without a lock: a picture that is sent
    // while the main thread draws crashes the program once in a while.
    if (!epoxy_has_egl() || InSoftware()) return;
    // Display and context are those of the calling thread, so this has to run where the main
    // context is current.
    display = eglGetCurrentDisplay();
    main = eglGetCurrentContext();
    es = small;
  }
  bool Enter() {
    if (main == EGL_NO_CONTEXT || eglGetCurrentContext() != EGL_NO_CONTEXT)
      return false;  // the main thread has its own
    // EGL keeps the bound API for each thread separately, so what the main thread chose doesn't
    // count here.
    if (!eglBindAPI(es ? EGL_OPENGL_ES_API : EGL_OPENGL_API)) return false;
    bool first = own == EGL_NO_CONTEXT;
    if (first) own = Make();
    if (own == EGL_NO_CONTEXT || !eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, own)) {
      // One failure switches sharing off for good: later calls return false at the first check.
      main = EGL_NO_CONTEXT;
      return false;
    }
    // Contexts share textures, not such settings: what Begin set for the main one has to be set
    // again.
    if (first) glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    return true;
  }
  EGLContext Make() {
    EGLint id = 0, found = 0;
    EGLConfig config;
    // The second context takes the configuration of the main one, since two that share have to be
    // compatible.
    eglQueryContext(display, main, EGL_CONFIG_ID, &id);
    const EGLint same[] = {EGL_CONFIG_ID, id, EGL_NONE};
    if (!eglChooseConfig(display, same, &config, 1, &found) || !found) return EGL_NO_CONTEXT;
    return eglCreateContext(display, config, main, es ? SmallContext : DesktopContext);
  }
  // Gives the context free, so that another thread can make it current.
  void Leave() { eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT); }
};
Sharing& TheSharing() {
  static Sharing& sharing = *new Sharing;  // for as long as the process lives, like the device
  return sharing;
}

// Source times one plus target times zero is plain replacement, which needs no blending.
bool Blends(const DrawState& state) { return state.source != Factor::One || state.target != Factor::Zero; }

// SetState uses the value of a Factor as the index, so the order has to follow that enum.
constexpr GLenum Factors[] = {GL_ZERO,
                              GL_ONE,
                              GL_DST_COLOR,
                              GL_SRC_COLOR,
                              GL_ONE_MINUS_DST_COLOR,
                              GL_SRC_ALPHA,
                              GL_ONE_MINUS_SRC_COLOR,
                              GL_DST_ALPHA,
                              GL_ONE_MINUS_DST_ALPHA,
                              GL_SRC_ALPHA_SATURATE,
                              GL_ONE_MINUS_SRC_ALPHA};

}  // namespace

void Device::Open() {
  if (context) return;
  context = new Context;
  bool es = false;
  // The comma sets es only after desktop OpenGL has failed, so afterwards it tells which of the
  // two was opened.
  bool opened = OpenHeadless(false) || (es = true, OpenHeadless(true));
  Expect(opened, "This machine has no OpenGL 4.5 or OpenGL ES 3.1, not even in software (package libgl1-mesa-dri)");
  Begin(es);
  // Comes after Begin, because Prepare asks for the renderer's name, which Begin reads.
  TheSharing().Prepare(es);
}

bool Device::OpenWindow(const std::string& title, int width, int height) {
  Expect(!context, "The window comes before everything that draws");
  static bool withEgl = true;  // which lets other threads bring pictures
  SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, withEgl ? "1" : "0");
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
  // SDL wants these attributes before a window is made, so each attempt makes its own window and
  // destroys it on failure.
  for (bool es : {false, true}) {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, es ? SDL_GL_CONTEXT_PROFILE_ES : SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, es ? 3 : 4);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, es ? 1 : 5);
    SDL_Window* window = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                          SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    void* made = window ? SDL_GL_CreateContext(window) : nullptr;
    if (made) {
      context = new Context;
      context->window = window;
      // Pixels, not window units: on a dense display a window of 1280 x 720 can have 2560 x 1440
      // of them.
      SDL_GL_GetDrawableSize(window, &context->screenWidth, &context->screenHeight);
      context->windowContext = made;
      SDL_GL_SetSwapInterval(1);
      Begin(es);
      TheSharing().Prepare(es);
      return true;
    }
    if (window) SDL_DestroyWindow(window);
  }
  // Read before SDL is shut down, which could change the message.
  std::string reason = SDL_GetError();
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
  // The first failure clears the flag and tries once more without EGL; the second finds it cleared
  // and gives up.
  if (std::exchange(withEgl, false)) return OpenWindow(title, width, height);
  Log::Warning("[Device] No window: " + reason);
  return false;
}

SDL_Window* Device::Window() { return context ? context->window : nullptr; }
const Device::Limits& Device::Capabilities() { return Now().limits; }

// ---- the screen

RenderTarget& Device::Screen() {
  Context& now = Now();
  // A window can shrink to nothing, but a target needs at least one pixel.
  int width = std::max(now.screenWidth, 1), height = std::max(now.screenHeight, 1);
  int samples = std::min(now.screenSamples, now.limits.samples);
  // A change of size or samples takes effect here, when the screen is next asked for; the setters
  // just note it.
  if (!now.screen || now.screen->width() != width || now.screen->height() != height ||
      now.screen->samples() != samples) {
    // Has to be found out before the screen is replaced: afterwards the active target would no
    // longer equal it.
    bool active = !now.target || now.target == now.screen;
    TargetOptions options;
    options.samples = samples;
    now.screen = Make<RenderTarget>(width, height, options);
    now.screen->name = "Screen";
    if (active) SetTarget(*now.screen);
  }
  return *now.screen;
}

void Device::SetScreenSize(int width, int height) {
  Now().screenWidth = width;
  Now().screenHeight = height;
}
void Device::SetScreenSamples(int samples) { Now().screenSamples = std::max(samples, 1); }

bool Device::Present(bool again) {
  Context& now = Now();
  // The flag is cleared even if `again` is set. With nothing drawn and no `again`, the window
  // keeps its picture.
  if (!std::exchange(now.fresh, false) && !again) return false;
  if (!now.window) return true;
  RenderTarget& screen = Screen();
  screen.Resolve();
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, screen.readable());
  std::optional<PixelRect> clip = now.clip;
  // Scissoring cuts off blits and clears too, so the clip is lifted here and set again after the
  // swap.
  SetClip({});
  int width = 0, height = 0;
  SDL_GL_GetDrawableSize(now.window, &width, &height);
  // Centres the picture: 1280 pixels in a window of 1920 start at 320. In a smaller window the
  // start is negative, and both sides are cut.
  const int x = (width - screen.width()) / 2, y = (height - screen.height()) / 2;
  if (x > 0 || y > 0) {
    DrawState all = now.state;
    // glClear obeys the colour mask; 15 has the bits of all four channels.
    all.colors = 15;
    SetState(all);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
  }
  glBlitFramebuffer(0, 0, screen.width(), screen.height(), x, y, x + screen.width(), y + screen.height(),
                    GL_COLOR_BUFFER_BIT, GL_NEAREST);
  SDL_GL_SwapWindow(now.window);
  SetClip(clip);
  // Framebuffer 0 is still bound here; without this, later drawing would miss the target.
  RestoreTarget();
  return true;
}

// The main thread alone uses what was sent beside it, and notes it then.
static uint64_t changes = 0;
uint64_t Device::Changes() { return changes; }
void Device::NoteChange() { ++changes; }

// Drawing on the screen gives Present something to show; drawing elsewhere counts as a change.
void Context::NoteDrawn() {
  target->drawn = true;
  if (target == screen) {
    fresh = true;
  } else {
    Device::NoteChange();
  }
}

void Device::RestoreTarget() {
  if (context->target) glBindFramebuffer(GL_FRAMEBUFFER, context->target->frame());
}

// ---- targets

RenderTarget& Device::Target() {
  Context& now = Now();
  if (!now.target) SetTarget(Screen());
  return *now.target;
}

void Device::SetTarget(RenderTarget& target) {
  Context& now = Now();
  if (now.target != &target) {
    // Resolved on leaving, so that it can be read while another is active; ReadScope relies on
    // this.
    if (now.target && !now.target->Ended()) now.target->Resolve();
    now.target = Own<RenderTarget>(&target);
    glBindFramebuffer(GL_FRAMEBUFFER, target.frame());
  }
  // Viewport and clip go back to the whole even if the target stays the same, so callers set
  // theirs afterwards. The clip depends on the target and has to follow it.
  SetViewport({0, 0, target.width(), target.height()});
  SetClip({});
}

void Device::SetViewport(PixelRect area) {
  Context& now = Now();
  if (now.viewport == area) return;
  now.viewport = area;
  glViewport(area.x, area.y, area.width, area.height);
}
PixelRect Device::Viewport() { return Now().viewport; }
std::optional<PixelRect> Device::Clip() { return Now().clip; }

void Device::SetClip(std::optional<PixelRect> area) {
  Context& now = Now();
  // Kept as asked for, before the part of the screen narrows it, so that Clip returns what a
  // caller can later set again.
  now.clip = area;
  if (ScreenPart::Now() && now.target == now.screen)
    area = area ? Common(*area, *ScreenPart::Now()) : ScreenPart::Now();
  if (now.scissor == area) return;
  if (now.scissor.has_value() != area.has_value()) area ? glEnable(GL_SCISSOR_TEST) : glDisable(GL_SCISSOR_TEST);
  // Areas that don't overlap can give a negative size, which OpenGL refuses; 0 lets nothing
  // through.
  if (area) glScissor(area->x, area->y, std::max(area->width, 0), std::max(area->height, 0));
  now.scissor = area;
}

void Device::Clear(std::optional<Color> color, bool depth) {
  RenderTarget& target = Target();
  Context& now = *context;
  PixelRect whole{0, 0, target.width(), target.height()}, view = now.viewport;
  std::optional<PixelRect> clip = now.clip;
  // glClear ignores the viewport but obeys the scissor, so a smaller viewport is turned into a
  // clip, cut with the one already set.
  if (view != whole) {
    if (clip) view = Common(view, *clip);
    SetClip(view);
  }
  // Masks hold back a clear as well, so colours and depth are opened for writing. The next
  // SetState compares with this state and puts back what differs.
  DrawState all = now.state;
  all.colors = 15;
  all.writeDepth = true;
  SetState(all);
  GLbitfield what = 0;
  if (color) {
    glClearColor(color->r, color->g, color->b, color->a);
    what |= GL_COLOR_BUFFER_BIT;
  }
  if (depth && target.hasDepth()) what |= GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT;
  if (what) {
    glClear(what);
    now.NoteDrawn();
  }
  SetClip(clip);
}

// ---- drawing

void Device::SetState(const DrawState& state) {
  Context& now = Now();
  DrawState& known = now.state;
  if (known == state) return;
  bool blends = Blends(state);
  Switch(GL_BLEND, blends, now.blending);
  // A state without blending leaves the old factors in OpenGL. That does no harm: a blending state
  // that follows differs from One and Zero and sets its own.
  if (blends && (known.source != state.source || known.target != state.target || !Blends(known))) {
    // Covering something makes a pixel more opaque; adding light or multiplying colours leaves alpha alone.
    bool covers = state.target == Factor::OneMinusSourceAlpha;
    // When covering, alpha becomes a + b * (1 - a): 0.5 over 0.5 gives 0.75. Otherwise the
    // target's alpha is kept.
    glBlendFuncSeparate(Factors[static_cast<size_t>(state.source)], Factors[static_cast<size_t>(state.target)],
                        covers ? GL_ONE : GL_ZERO, covers ? GL_ONE_MINUS_SRC_ALPHA : GL_ONE);
  }
  // Depth is written only where it is tested.
  bool tests = state.depth != Compare::Off || state.writeDepth;
  // OpenGL writes no depth while the test is off, so writing without testing needs a test that
  // lets everything pass.
  Compare compare = state.depth == Compare::Off ? Compare::Always : state.depth;
  Switch(GL_DEPTH_TEST, tests, now.depthTest);
  // Relies on Compare counting from Never as 1, in the order of OpenGL's constants.
  glDepthFunc(GL_NEVER + static_cast<GLenum>(compare) - 1);
  if (known.writeDepth != state.writeDepth) glDepthMask(state.writeDepth);
  Switch(GL_CULL_FACE, state.faces != Faces::Both, now.culling);
  // The state names the side to draw, OpenGL the side to leave out, so they are swapped.
  if (state.faces != Faces::Both) glCullFace(state.faces == Faces::Front ? GL_BACK : GL_FRONT);
  if (known.colors != state.colors) {
    // From the highest bit: red, green, blue, alpha. 14 writes the colours and leaves alpha alone.
    glColorMask(state.colors >> 3 & 1, state.colors >> 2 & 1, state.colors >> 1 & 1, state.colors & 1);
  }
  if (known.stencil != state.stencil) {
    Switch(GL_STENCIL_TEST, state.stencil != DrawState::NoStencil, now.stencil);
    if (state.stencil == DrawState::Mark) {
      glStencilFunc(GL_ALWAYS, 1, 255);
      // The mark is set where the depth test fails, too.
      glStencilOp(GL_KEEP, GL_REPLACE, GL_REPLACE);
    }
    if (state.stencil == DrawState::OutsideMarks) {
      // Draws only where the stencil doesn't hold 1, and leaves the marks as they are.
      glStencilFunc(GL_NOTEQUAL, 1, 255);
      glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
    }
  }
  known = state;
}

// Mirroring turns the winding of triangles around; without this, culling would take the wrong
// side.
void Device::SetMirrored(bool mirrored) {
  Context& now = Now();
  if (now.mirrored == mirrored) return;
  now.mirrored = mirrored;
  glFrontFace(mirrored ? GL_CCW : GL_CW);
}

void Device::SetSlope(float byAngle, float constant) {
  byAngle != 0 || constant != 0 ? glEnable(GL_POLYGON_OFFSET_FILL) : glDisable(GL_POLYGON_OFFSET_FILL);
  glPolygonOffset(byAngle, constant);
}

void Device::Use(const GpuProgram& program) {
  Context& now = Now();
  if (now.program == program.handle()) return;
  now.program = program.handle();
  glUseProgram(now.program);
}

void Device::Bind(int unit, const Texture* texture) {
  Context& now = Now();
  // A missing texture, or one that has ended, is sampled as white.
  if (!texture || texture->Ended()) texture = &Texture::White();
  GLuint& known = now.textures[unit];
  if (known == texture->handle()) return;
  known = texture->handle();
  if (now.unit != unit) glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(now.unit = unit));
  glBindTexture(texture->kind(), known);
}

// Runs the work on the calling thread. False means that it has not run, and the caller needs
// another way.
bool Device::Share(const std::function<void()>& work) {
  Sharing& sharing = TheSharing();
  std::lock_guard lock(sharing.lock);
  if (!sharing.Enter()) return false;
  work();
  // Waits until the device is done, so that the main context finds the result complete.
  glFinish();
  sharing.Leave();
  return true;
}

void Device::Select(const Texture& texture) {
  // Work on a texture binds it to the last unit, which leaves the bindings of the others as they
  // were.
  constexpr int Unit = Units - 1;
  Context& now = Now();
  if (now.unit != Unit) glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(now.unit = Unit));
  if (now.textures[Unit] != texture.handle()) glBindTexture(texture.kind(), now.textures[Unit] = texture.handle());
}

void Device::BindArrays(uint32_t handle) {
  if (Now().arrays == handle) return;
  context->arrays = handle;
  glBindVertexArray(handle);
}

void Device::Draw(int first, int count, bool wideIndices, int instances) {
  Context& now = Now();
  if (!now.target) Target();
  // Nothing is drawn then, so the target must not be marked as drawn either.
  if (!now.program || count <= 0) return;
  now.NoteDrawn();
  // OpenGL wants bytes: starting at index 6 means 12 with short indices and 24 with wide ones.
  const void* offset = reinterpret_cast<const void*>(static_cast<intptr_t>(first) * (wideIndices ? 4 : 2));
  GLenum type = wideIndices ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT;
  if (instances == 1)
    glDrawElements(GL_TRIANGLES, count, type, offset);
  else
    glDrawElementsInstanced(GL_TRIANGLES, count, type, offset, instances);
}

// ---- reading

namespace {

void (*catchUp)(RenderTarget&) = nullptr;

// Binds what can be read; the active target is bound again afterwards.
struct ReadScope {
  explicit ReadScope(RenderTarget& target) {
    // Comes before anything is bound, since drawing what was put off can change the bindings.
    Device::CatchUp(target);
    // Other targets were resolved when SetTarget left them; the active one may have been drawn
    // into since.
    if (context->target == &target) target.Resolve();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, target.readable());
  }
  ~ReadScope() { Device::RestoreTarget(); }
};

}  // namespace

void Device::SetCatchUp(void (*draw)(RenderTarget&)) { catchUp = draw; }

void Device::CatchUp(const Texture* texture) {
  auto* target = dynamic_cast<RenderTarget*>(const_cast<Texture*>(texture));
  if (target && std::exchange(target->drawLater, false) && catchUp) catchUp(*target);
}
void Device::CatchUp(RenderTarget& target) {
  // The flag is cleared before drawing, so a read of the same target from within it doesn't start
  // over.
  if (std::exchange(target.drawLater, false) && catchUp) catchUp(target);
}

Pixels Device::Read(RenderTarget& target) {
  Now();
  ReadScope scope(target);
  Pixels pixels(target.width(), target.height());
  // Waits for the device to finish the picture; ReadLater avoids that wait.
  glReadPixels(0, 0, pixels.width, pixels.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.rgba.data());
  return pixels;
}

void Device::ReadLater(RenderTarget& target, Action<Pixels&, bool> answer) {
  Context& now = Now();
  ReadScope scope(target);
  Reading reading{0, nullptr, target.width(), target.height(), 0, std::move(answer)};
  glGenBuffers(1, &reading.buffer);
  glBindBuffer(GL_PIXEL_PACK_BUFFER, reading.buffer);
  glBufferData(GL_PIXEL_PACK_BUFFER, GLsizeiptr{4} * reading.width * reading.height, nullptr, GL_STREAM_READ);
  // With a pack buffer bound, the null pointer is an offset into it, and the call needn't wait for
  // the pixels.
  glReadPixels(0, 0, reading.width, reading.height, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
  // Left bound, it would make Read take its pointer for an offset into this buffer.
  glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
  // Placed after the copy, so once it is signalled the buffer is filled.
  reading.done = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
  now.readings.push_back(std::move(reading));
}

void Device::DeliverReads() {
  if (!context || context->readings.empty()) return;
  // Answers can ask for new readings, which go into the other list and so don't disturb the loop
  // over this one.
  std::vector<Reading> ready = std::exchange(context->ready, {});  // its room serves the next ones, as do the pixels
  static Pixels pixels;
  for (Reading& reading : context->readings) {
    // Just asks, without waiting, for the first 600 calls; after that it waits up to a second and
    // takes the reading whatever comes.
    GLenum state = glClientWaitSync(reading.done, GL_SYNC_FLUSH_COMMANDS_BIT, ++reading.age > 600 ? 1'000'000'000 : 0);
    if (state != GL_TIMEOUT_EXPIRED || reading.age > 600) {
      ready.push_back(std::move(reading));
      // Marks the entry as moved out, for the erasing below; moving leaves the plain number in
      // place.
      reading.buffer = 0;
    }
  }
  std::erase_if(context->readings, [](const Reading& reading) { return !reading.buffer; });
  for (Reading& reading : ready) {
    pixels.width = reading.width;
    pixels.height = reading.height;
    // Zeros remain if the buffer can't be mapped, and the answer is then told false. The next
    // reading overwrites these pixels, so an answer has to copy what it wants to keep.
    pixels.rgba.assign(size_t{4} * static_cast<size_t>(reading.width) * static_cast<size_t>(reading.height), 0);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, reading.buffer);
    auto size = static_cast<GLsizeiptr>(pixels.rgba.size());
    const void* bytes = glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, size, GL_MAP_READ_BIT);
    if (bytes) {
      std::memcpy(pixels.rgba.data(), bytes, pixels.rgba.size());
      glUnmapBuffer(GL_PIXEL_PACK_BUFFER);
    }
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    glDeleteBuffers(1, &reading.buffer);
    glDeleteSync(reading.done);
    reading.answer(pixels, bytes != nullptr);
  }
  // Clearing keeps the vector's memory, which goes back for the next call.
  ready.clear();
  context->ready = std::move(ready);
}

// ---- forgetting

void Device::ForgetTexture(uint32_t handle) {
  // OpenGL gives the numbers of deleted textures out again: a stale one here would make Bind skip
  // a new texture of the same number.
  for (GLuint& known : Now().textures) {
    if (known == handle) known = 0;
  }
}
void Device::ForgetArrays(uint32_t handle) {
  if (Now().arrays == handle) context->arrays = 0;
}
void Device::ForgetProgram(uint32_t handle) {
  if (Now().program == handle) context->program = 0;
}

// Target makes the screen active if nothing was, so there is something to go back to.
TargetScope::TargetScope(RenderTarget& target)
    : before_(&Device::Target()), viewport_(Device::Viewport()), clip_(Device::Clip()) {
  Device::SetTarget(target);
}

TargetScope::~TargetScope() {
  // SetTarget resets viewport and clip, so these two have to be put back after it.
  Device::SetTarget(*before_);
  Device::SetViewport(viewport_);
  Device::SetClip(clip_);
}
