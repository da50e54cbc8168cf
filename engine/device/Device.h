#pragma once
#include <functional>
#include <optional>
#include <string>

#include "base/Action.h"
#include "base/Math.h"

struct SDL_Window;
class GpuProgram;
class RenderTarget;
class Texture;
struct Pixels;

struct PixelRect {  // from the bottom left
  int x = 0, y = 0, width = 0, height = 0;
  bool operator==(const PixelRect&) const = default;
};

// Numbers that materials carry as `_SrcBlend`, `_DstBlend` and `_ZTest`.
enum class Factor : uint8_t {
  Zero,
  One,
  TargetColor,
  SourceColor,
  OneMinusTargetColor,
  SourceAlpha,
  OneMinusSourceColor,
  TargetAlpha,
  OneMinusTargetAlpha,
  SourceAlphaSaturated,
  OneMinusSourceAlpha
};
enum class Compare : uint8_t { Off, Never, Less, Equal, LessOrEqual, Greater, NotEqual, GreaterOrEqual, Always };
enum class Faces : uint8_t { Both, Back, Front };  // the sides drawn; the front has its corners clockwise

// How a draw meets what is already in the target.
struct DrawState {
  Factor source = Factor::One, target = Factor::Zero;  // the target's alpha stays right by itself
  Compare depth = Compare::LessOrEqual;
  bool writeDepth = true;
  Faces faces = Faces::Front;
  uint8_t colors = 15;  // red 8, green 4, blue 2, alpha 1
  enum Stencil : uint8_t { NoStencil, Mark, OutsideMarks } stencil = NoStencil;
  bool operator==(const DrawState&) const = default;

  // For interfaces: blended, above everything, from both sides. Straight alpha, or already multiplied in.
  static constexpr DrawState Flat(bool multiplied = false) {
    return {multiplied ? Factor::One : Factor::SourceAlpha, Factor::OneMinusSourceAlpha, Compare::Off, false,
            Faces::Both};
  }
};

// The graphics device: one context, with a window or without, and what is set in it. Belongs to the main
// thread, lives as long as the process. What is already set costs nothing to set again.
namespace Device {

bool OpenWindow(const std::string& title, int width, int height);  // false where there is no display
void Open();  // whoever needs it calls this; headless, unless there is a window
SDL_Window* Window();
// Shows the screen's picture in the window. False, and nothing to do, if it is still the same; `again` shows it all the
// same, where the window has lost it.
bool Present(bool again = false);

// Counts what has changed of all that pictures are made of: textures, meshes, targets, canvases. As long as it stands
// still, the same commands draw the same picture.
uint64_t Changes();
void NoteChange();

// The picture that the user sees: cameras without a target and canvases draw here. As large as the window, or as set.
RenderTarget& Screen();
void SetScreenSize(int width, int height);
void SetScreenSamples(int samples);

RenderTarget& Target();  // the active one, at first the screen; see TargetScope
void SetTarget(RenderTarget& target);
void SetViewport(PixelRect area);  // setting a target makes it the whole of it
PixelRect Viewport();
void SetClip(std::optional<PixelRect> area);
std::optional<PixelRect> Clip();
void Clear(std::optional<Color> color, bool depth = true);  // within the viewport and the clip

void SetState(const DrawState& state);
void SetMirrored(bool mirrored);               // turns front and back round, for mirroring matrices
void SetSlope(float byAngle, float constant);  // pushes depths back, for shadow maps
void Use(const GpuProgram& program);
void Bind(int unit, const Texture* texture);  // 0 to 15; none is white
void BindArrays(uint32_t handle);
void Draw(int first, int count, bool wideIndices, int instances = 1);  // triangles of the bound arrays

Pixels Read(RenderTarget& target);  // waits for the device
// Called before a target is read that was to be drawn later.
void SetCatchUp(void (*draw)(RenderTarget&));
void CatchUp(const Texture* texture);
void CatchUp(RenderTarget& target);
// The answer comes in a later frame, with false if the device failed; also if the target has gone by then.
void ReadLater(RenderTarget& target, Action<Pixels&, bool> answer);
void DeliverReads();

struct Limits {
  int textureSize = 4096, uniformBytes = 16384, blockStep = 256, samples = 4, anisotropy = 1;
  bool es = false;
  std::string name;
};
const Limits& Capabilities();

// From any other thread than the main one: calls the work with a context that shares textures and buffers, and
// returns when the device has them. False, and no call, where it can't: then the main thread must do it.
bool Share(const std::function<void()>& work);

// For textures, targets and meshes themselves.
void Select(const Texture& texture);  // makes it the one that the device's own calls work on
void RestoreTarget();                 // after binding another frame
void ForgetTexture(uint32_t handle);
void ForgetArrays(uint32_t handle);
void ForgetProgram(uint32_t handle);

}  // namespace Device

// Makes a target the active one for as long as it lives, then the one before, with its viewport and clip.
class TargetScope {
 public:
  explicit TargetScope(RenderTarget& target);
  ~TargetScope();
  TargetScope(const TargetScope&) = delete;

 private:
  Own<RenderTarget> before_;
  PixelRect viewport_;
  std::optional<PixelRect> clip_;
};
