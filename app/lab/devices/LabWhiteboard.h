#pragma once
#include <functional>

#include "app/classroom/boards/QueltWhiteboard.h"
#include "app/lab/core/LabObject.h"
#include "engine/scene/Listed.h"

namespace Quelt::Interactables {

// The rules of the lab for a whiteboard: lines or squares below the ink, who may draw and clear, and whether the
// drawing is there again the next time the scene is opened.
class LabWhiteboard final : public Listed<LabWhiteboard>, public ILabPart {
 public:
  using Board = Whiteboard::QueltWhiteboard;
  static constexpr size_t MostKept = 300000;  // characters; the oldest strokes go first

  static inline PerRun<Event<LabWhiteboard&>> Drew;  // whoever plays here has finished a stroke
  static void ClearByScript(LabObject& lab);         // also where only hosts may
  LabObject* lab() const { return lab_.Get(); }
  Board* board() const { return board_.Get(); }

  static void Start();
  void OnCreate() override;
  void OnLab(LabObject& lab, const LabChange& change) override;

 private:
  using Strokes = std::vector<Own<Whiteboard::WhiteboardStroke>>;
  static LabWhiteboard* Of(const Board& board);  // none: it has no rules of the lab
  static bool MayDraw(const Board& board);
  static bool MayClear(const Board& board, const RoomPlayer* by);
  static Strokes Background(const Board& board);
  static Json Kept();
  static size_t Version();
  static void Restore(const Json& kept);
  bool IsKept() const { return lab_ && board_ && !lab_->Id().empty() && lab_->Text("keep") == "scene"; }

  static inline PerRun<bool> scripted_;
  Ref<LabObject> lab_;
  Ref<Board> board_;
  std::string background_;
};

}  // namespace Quelt::Interactables
