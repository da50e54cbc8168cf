#pragma once
#include <optional>

#include "app/files/downloads/QueltObjectKinds.h"
#include "base/PerRun.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/bundles/Contents.h"
#include "engine/device/RenderTarget.h"
#include "engine/files/Pixels.h"
#include "engine/interface/graphics/Image.h"
#include "engine/models/Model.h"
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"

struct QueltModelFacts {
  int Vertices = 0, Triangles = 0, Meshes = 0, Materials = 0;
  int64_t Bytes = 0;  // of its file
};

// Photographs one model far from every space, in light of its own, whenever it is asked to.
//
//   auto stage = Make<QueltModelStage>();
//   if (co_await stage->Load(path, 256)) stage->Draw(-28, 18, 0.95f), Show(stage->Film());
class QueltModelStage final : public Object {
 public:
  using Shape = Quelt::UI::QueltObjectKinds::Shape;
  // Out of everybody's sight, yet near enough for places that are exact to a tenth of a millimetre.
  static constexpr Vector3 Away{0, -1000, 0};
  static constexpr uint8_t StageLayer = 5;
  static constexpr float Margin = 1.15f;
  static constexpr Color SkyColour{0.66f, 0.78f, 0.90f, 1};

  ~QueltModelStage() override { Dispose(); }

  // One of these, once. The size is that of the picture, in pixels. False: nothing can be shown.
  Task<bool> Load(std::string path, int width, int height);
  Task<bool> Load(std::string path, int size) { return Load(std::move(path), size, size); }
  Task<bool> LoadAddressable(std::string key, int width, int height);
  bool Load(Shape shape, int width, int height);
  bool Load(const Node& standing, int width, int height);  // a copy of what stands in the space, with its words

  void Stand();                                   // with a soft shadow below it, as on a floor
  void Draw(float yaw, float pitch, float zoom);  // from around the model, in degrees
  void DrawFrom(Vector3 position, Quaternion rotation, float field, const Color& background = SkyColour);
  // The image that shows it, for those who draw in each frame: nothing is drawn while nobody sees that. None: what is
  // drawn goes into a file, or stays.
  Ref<TextureImage> shownIn;
  bool IsSeen() const;
  void SetLight(Vector3 shines, const Harmonics& soft);  // where its lamp shines to, and what comes from all around
  void Resize(int width, int height);                    // the picture, in pixels: `Film` is another one then
  void Dispose();

  Node* Standing() const { return holder_ && !holder_->children().empty() ? holder_->children()[0] : nullptr; }
  const std::vector<Own<AnimationClip>>& Clips() const { return clips_; }
  ClipPlayer* Motion() const { return motion_.Get(); }
  const Own<RenderTarget>& Film() const { return film_; }
  Pixels Taken() const;                       // what was drawn last, as files have it
  const Bounds& Box() const { return box_; }  // from the stage's middle
  const QueltModelFacts& Facts() const { return facts_; }
  const std::vector<Ref<Node>>& Views() const { return views_; }
  bool Ready() const { return ready_; }
  bool Sky = false;  // behind a large place, in place of nothing

 private:
  Node& Raise();
  void Walls();
  void Motions();
  void Measure();
  void Count(const std::string& path);
  void Open(int width, int height);
  float Fit(Quaternion turn) const;
  void Render();

  static inline PerRun<std::vector<Ref<QueltModelStage>>> places;  // side by side, so that none sees another
  Vector3 origin_;
  Ref<Node> root_, holder_;
  Ref<Camera> eye_;
  Ref<Light> key_;
  Harmonics soft_;
  Own<RenderTarget> film_;
  Own<Model> model_;
  Own<Content> loaded_;
  Bounds box_;
  std::vector<Own<AnimationClip>> clips_;
  Ref<ClipPlayer> motion_;
  QueltModelFacts facts_;
  std::vector<Ref<Node>> views_;
  bool ready_ = false;
};
