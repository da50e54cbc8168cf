#pragma once
#include <optional>

#include "engine/device/Device.h"
#include "engine/render/Sight.h"
#include "engine/scene/Node.h"
#include "engine/scene/View.h"

// Looks along its node's forward axis, and draws what it sees each frame, into its target or on the screen.
// Cameras with a lower depth draw first. A disabled one draws only when told to.
class Camera final : public Component, public View {
 public:
  enum class Clear : uint8_t { Sky, Color, Depth, Nothing };
  Camera();
  Camera(const Camera& other);
  ~Camera() override;

  Clear clear = Clear::Sky;
  Color background{0.19f, 0.3f, 0.47f, 0};
  Rect viewport{0, 0, 1, 1};  // as shares of the target
  uint32_t layers = ~0u;      // that it sees
  float depth = 0;
  bool flat = false;       // without perspective
  float fieldOfView = 60;  // degrees from below to above
  float size = 5;          // half the height it sees, if flat
  float near = 0.3f, far = 1000;
  float aspect = 0;  // width by height; 0 follows the viewport
  bool drawsShadows = true, drawsFog = true, drawsReflections = true, tone = true;
  std::optional<Matrix4> ownView, ownProjection, ownCulling;  // above what its node and its values say

  RenderTarget* target() const { return target_.Get(); }
  void SetTarget(const Own<RenderTarget>& target);
  void CopyFrom(const Camera& other);  // everything but the node's place
  void Render();                       // now, complete when it returns; enabled or not
  // Draws nothing, but answers the same as before if it would draw the same picture (see DrawList).
  uint64_t Signature();

  Matrix4 ViewMatrix() const;        // world to view, z forward
  Matrix4 ProjectionMatrix() const;  // view to picture; depths from -1 to 1
  Sight sight() const;
  Vector2 TargetSize() const;
  PixelRect PixelArea() const;

  // Pixels count from the bottom left of the whole target; z is the distance in front of the camera.
  Vector2 PixelSize() const override { return TargetSize(); }
  Rect Area() const override;
  float Rank() const override { return depth; }
  Vector3 ToScreen(Vector3 world) const override;
  Vector3 ToWorld(Vector3 screen) const;
  Ray Through(Vector2 pixel) const override;

  static std::span<Camera* const> All();  // enabled ones, lowest depth first
  static Camera* Main();                  // the first one that is tagged "MainCamera"
  static Event<>& beforeAll();            // once a frame, before any of them draws
  static Event<Camera&>& beforeEach();    // may still change it, also its viewport

  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class Frames;
  void Draw();
  template <class F>
  void WithList(F use);  // all that it sees, while its target is the active one
  Own<RenderTarget> target_;
};

// The pictures of a frame. Without a window the cameras' events are raised all the same, but only what is read
// back is really drawn.
class Frames {
 public:
  static void Draw();                      // all cameras, then what lies over the screen
  static Pixels Picture();                 // what the player would see now
  static Event<RenderTarget&>& overlay();  // interfaces draw here, over all cameras
  static Event<uint64_t&>& signatures();   // and mix in here what their picture depends on
  // Whether frames draw the screen: with a window, as long as it can be seen. Others only draw what is asked for.
  static bool DrawsScreen();
  static void SetDrawsScreen(bool draws);  // without a window: to measure
  static void HookUp();

 private:
  static void DrawScreen();
  static bool SameAsBefore();
};
