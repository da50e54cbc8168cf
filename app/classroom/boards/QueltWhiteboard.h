#pragma once
#include <functional>
#include <optional>

#include "app/classroom/strokes/WhiteboardHistory.h"
#include "app/network/NetView.h"
#include "app/people/pointing/Readable.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Renderer.h"

namespace Quelt::Whiteboard {

class BoardPicture;

// Turns a flat face into a board on which everybody in the room draws. The face lies across x and y of its node, and is
// drawn on from the side towards which z falls. Whatever is drawn, whoever comes later sees as well.
//
//   QueltWhiteboard& board = QueltWhiteboard::Build(wall, {2, 1.2f});
class QueltWhiteboard final : public Component, public Readable {
 public:
  QueltWhiteboard();
  QueltWhiteboard(const QueltWhiteboard& other);
  ~QueltWhiteboard() override;
  static QueltWhiteboard& Build(Node& parent, Vector2 size);  // with a white face, as a child

  // ---- set them as it is added
  Ref<Renderer> surface;  // none: its own, or the first below it that shows a quad
  float trayAt = 0.8f;    // where the pens lie in a headset, as a share of its width
  bool headsetTray = true;

  // ---- for features that build on boards
  static inline PerRun<std::vector<QueltWhiteboard*>> All;  // in the order in which they came
  // Whether the person here may draw. Who says no shows why.
  static inline PerRun<std::function<bool(QueltWhiteboard&)>> MayDraw;
  // The same for clearing, or whether another player may, whose device has asked this one.
  static inline PerRun<std::function<bool(QueltWhiteboard&, const RoomPlayer* by)>> MayClear;
  static inline PerRun<AnyOf<const QueltWhiteboard&>> Lasts;  // its drawing belongs to the scene, whoever made it
  // Lines under the ink, such as squares: erasers and clearing leave them. After a change, call `RedrawAll`.
  static inline PerRun<std::function<std::vector<Own<WhiteboardStroke>>(QueltWhiteboard&)>> Background;
  static inline PerRun<Event<QueltWhiteboard&>> Drawn;  // the person here has finished a stroke
  // Puts strokes on it in the name of the person here, for everybody. They need numbers from `WhiteboardNet`.
  void Restore(const std::vector<Own<WhiteboardStroke>>& strokes);
  void RedrawAll();

  int32_t Key() const { return *keyed_ ? *key_ : 0; }  // by which the room knows it
  bool HasKey() const { return *keyed_; }
  const WhiteboardHistory& History() const { return *history_; }
  RenderTarget* Texture() const;
  Node& Face() const;
  bool IsSeen() const;  // there is a face, it is shown, and nothing hangs on it
  std::optional<Words> ToRead() const override;

  // ---- places on it: shares of its face, from the lower left corner
  struct Edges {
    Vector3 corner, across, up, facing;
  };
  Edges Frame() const;
  Vector2 ToBoard(Vector3 world) const;
  Vector3 ToWorld(Vector2 onBoard) const;
  float Distance(Vector3 world) const;  // before it; negative behind it
  std::optional<Vector2> Raycast(const Ray& ray, float* distance = nullptr) const;
  static bool Inside(Vector2 onBoard, float margin = 0);
  Vector3 Nearest(Vector3 world) const;
  Vector2 Size() const;                              // metres
  uint16_t WidthFor(float metres) const;             // of a line
  void Proportions(float& across, float& up) const;  // the longer side is 1

  // ---- the person here draws
  void BeginLocal(const Own<WhiteboardStroke>& stroke);
  void GrewLocal(const WhiteboardStroke& stroke);
  void CommitLocal(const Own<WhiteboardStroke>& stroke);
  bool UndoMine();          // false if there is nothing of theirs
  bool ClearForEveryone();  // false if they may not

  // ---- the room tells
  void RemoteStroke(const Own<WhiteboardStroke>& stroke);
  void RemoteLive(int32_t author, const WhiteboardLiveHeader& header, const std::vector<uint32_t>& points);
  void RemoteUndo(int32_t author, int32_t group);
  void RemoteClear(int32_t by);
  void RemoteCancel(int32_t author, int32_t id);
  void PlayerLeft(int32_t actor);
  void JoinedAnew();  // the room knows nothing of what was drawn before
  void BeginReplay() { history_->BeginReplay(); }
  void EndReplay();
  void Adopt(const WhiteboardHistory& earlier);

  bool TryKey(bool settle);  // false while its element has no number yet
  bool Paint();              // once a frame; answers whether lines are still growing

  void OnCreate() override;
  void OnStart() override;
  void OnDestroy() override;

 private:
  void Again(const Area& area);
  int32_t PathKey() const;
  Bounds FaceBounds() const;

  void Changed();
  void Show();

  Live<WhiteboardHistory> history_;
  Live<std::unique_ptr<BoardPicture>> picture_;
  Live<Own<Material>> shownWith_;
  Live<int32_t> key_;
  Live<bool> keyed_, redrawAll_;
  Ref<NetView> view_;
};

}  // namespace Quelt::Whiteboard
