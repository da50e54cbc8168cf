#pragma once
#include "app/activity/questions/QuizDef.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltCurves.h"
#include "app/interface/panels/ZoomBoard.h"

namespace Quelt::Creator {

class QuizStudio;

// A quiz as a map: its questions and pools as cards, in their order, and the links that lead elsewhere. New links are
// pulled out of a question's right side.
class QuizMap final : public Object {
 public:
  explicit QuizMap(QuizStudio& studio);
  void Show(bool on);
  void Fit();  // all of it in view

  // ---- for what lies on it. Each card has the id of its item; the ends have theirs.
  QuizStudio& studio() const { return *studio_; }
  void Drag(const std::string& id, Vector2 from, Vector2 to);  // pixels
  void Drop(const std::string& id);
  void Pull(const std::string& from, Vector2 pixel);
  void Let(const std::string& from, Vector2 pixel);
  void Abandon();  // what is being dragged or pulled goes back
  void Work();     // each frame

 private:
  struct Look {
    std::string icon, head, words, points;
    std::vector<std::string> lines;
    bool selected = false, question = true;
    bool operator==(const Look&) const = default;
  };
  struct Card {
    Look look;
    Ref<Box> box;
  };
  struct Chip {
    std::string words;
    Color colour;
    Ref<QueltButton> button;
  };
  Look LookOf(const QuizItem& item, int number) const;
  void Fill(Box& card, const Look& look);
  Box& MakeCard(const std::string& id, bool question);
  Box& AddTo(Box& card, const std::string& id);  // so that one can choose and move it
  void Follow();
  void ShowChips();
  void DrawLinks();
  Rect AreaOfButtons() const;
  void Link(const std::string& from, const std::string& to);
  Box* BoxOf(const std::string& id) const;
  ZoomBoard::Cards Cards() const;
  Vector2 Out(const std::string& id) const;  // where links leave and arrive; up is positive
  Vector2 In(const std::string& id) const;
  std::string At(Vector2 place) const;

  Ref<QuizStudio> studio_;
  Ref<ZoomBoard> board_;
  Ref<QueltCurves> curves_;
  Ref<Box> chipLayer_;
  Ref<Label> hint_;
  std::map<std::string, Card> cards_;
  std::vector<Chip> chips_;
  std::optional<QueltCurves::Curve> pulled_;
  std::string chosen_;
  bool stale_ = true, fits_ = true;
};

}  // namespace Quelt::Creator
