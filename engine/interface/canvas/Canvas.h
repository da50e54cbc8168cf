#pragma once
#include <span>
#include <vector>

#include "engine/scene/Node.h"
#include "engine/scene/View.h"

class Visual;

// A surface of the interface. Over the screen its world is measured in pixels, from the bottom left; before a
// camera it fills that camera's picture, screen or texture; in the world its box says how large it is.
// One below another belongs to it, and only redraws by itself.
class Canvas final : public Component {
 public:
  enum class Kind : uint8_t { Overlay, Camera, World };
  enum class Scaling : uint8_t {
    Pixels,    // a unit is `factor` pixels
    Match,     // the reference size fits by width (match 0), by height (match 1) or in between
    Expand,    // the whole reference size fits, what is left over is added
    Physical,  // a unit is `factor` points, of which an inch has 72
  };
  struct Scaler {
    Scaling scaling = Scaling::Pixels;
    Vector2 reference{1920, 1080};
    float match = 0.5f, factor = 1;
    bool operator==(const Scaler&) const = default;
  };

  Kind kind() const { return kind_; }
  void SetKind(Kind kind);
  // Any component that is a View. A camera canvas without one is drawn like an overlay.
  Component* camera() const { return camera_.Get(); }
  void SetCamera(Component* camera);
  const View* view() const;  // of its root: none for an overlay, the main camera for the world if none is set
  void SetPlaneDistance(float metres);
  const Scaler& scaler() const { return scaler_; }
  void SetScaler(const Scaler& scaler);
  float textSharpness = 1;  // pixels per unit for text on a canvas in the world
  // How many units lie between the middles of things that fingers press: layouts keep to it. 0 where a mouse points.
  // What lies on another canvas has it from there, unless it has its own.
  float finger() const;
  // The gap below what is pressed counts as a part of it, unless the screen has the height to draw all of it so high.
  bool fingerIsDrawn() const;
  void SetFinger(float units, bool isDrawn = false);

  // Higher ones are drawn later and hit first; of equal ones, that which was shown last.
  int order() const;  // of the root, unless it has its own
  void SetOrder(int order);
  bool hasOwnOrder() const { return ownOrder_; }  // nested ones only have it when told to
  void SetOwnOrder(bool own);

  bool isRoot() const { return !Above(); }
  Canvas& Root() const;
  Canvas* Above() const;                // the one that holds it
  static Canvas* Of(const Node& node);  // the nearest on the node or above, hidden ones too
  Vector2 PixelSize() const;            // of the picture it is drawn into
  float Scale() const;                  // pixels in a unit

  // The parts of the canvas, in the order of drawing: visuals, and the nested canvases without an order of their own.
  struct Part {
    Visual* visual;
    Canvas* canvas;
  };
  std::span<const Part> Parts();
  // Versions, for those who keep drawing data: they compare these with the last ones they saw.
  Live<uint32_t> treeVersion{1};   // visuals came, went or changed places
  Live<uint32_t> shadeVersion{1};  // a group's alpha changed
  void Join(Visual& visual);
  void Leave(Visual& visual);
  void MarkTree() { ++*treeVersion; }
  void MarkShades();          // also of the canvases nested in it
  void MarkTrees();           // also those
  Live<Own<Object>> picture;  // what is kept to draw it

  // All canvases that show something, and how many there are.
  static int Count();
  static std::span<Canvas* const> All();
  // All that are drawn by themselves, in the order of drawing: roots, and nested ones with their own order.
  static std::span<Canvas* const> Sorted();

  // Fits it to its picture. Done for all in each frame, after Loop::beforeCanvases.
  void Fit();
  static void FitAll();

  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
  void OnParentChanged(Keep) override;

 private:
  void Collect(const Node& node);
  void FitInto(const View& view);
  float ScaleFor(Vector2 pixels) const;

  Kind kind_ = Kind::Overlay;
  bool ownOrder_ = false;
  int order_ = 0;
  const Canvas* WithFinger() const;  // from which it has the size of one

  float planeDistance_ = 100, scale_ = 1, finger_ = 0;
  bool fingerIsDrawn_ = false;
  Ref<Component> camera_;
  Scaler scaler_;
  Live<uint32_t> shownAt_;
  Live<int> members_;
  Live<std::vector<Part>> parts_;
  Live<uint32_t> collected_;  // the tree's version that the parts show
  Live<bool> gone_;
  mutable Live<Canvas*> above_;
  mutable Live<uint32_t> aboveSince_;  // the links at that time
};
