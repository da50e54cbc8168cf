#pragma once
#include <optional>

#include "app/interface/kit/QueltTheme.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

// How answers look in every type of question, and how much room they have.
class QuizLook {
 public:
  enum State : uint8_t { Rest, Selected, Right, Wrong, Missed };  // missed: right, but not chosen
  static constexpr float CardWidth = 1040, CardWidthPhone = 940, CardPadding = 28;
  static constexpr float AnswerText = 18, Gap = 10;
  static constexpr int Radius = 10;
  static constexpr std::array<std::string_view, 6> Highlighters{"#22D3EE", "#34D399", "#FBBF24",
                                                                "#A78BFA", "#F472B6", "#60A5FA"};
  static float AnswersWidth();
  static float AnswersCap();  // higher than this they scroll
  static float RowHeight();
  static float AnswerLetters();  // on phones, as large as replies in talks

  static Color Tone(const Node& at, State state);
  static void Set(UI::QueltButton& button, State state);
  static State Of(const UI::QueltButton& button);
  static State From(std::optional<bool> mark, bool chosen);
  static void Words(Label& label, float size);  // as many lines as they need
};

// Draws the state of an answer: a tint, a ring and an icon, made when they are first needed.
class QuizLookMark final : public Component {
 public:
  // Which sign its letter stands on: each answer has its own, told apart by colour as well as by shape. None: a plain
  // one.
  std::optional<size_t> sign;
  bool corner = false, cornerLeft = false;  // where the icon sits; otherwise at the end of the row
  void Apply(QuizLook::State state);
  QuizLook::State state() const { return state_; }

 private:
  void Build();
  void BuildIcon();
  void ShowBadge(Node& badge) const;
  QuizLook::State state_ = QuizLook::Rest;
  Ref<Image> tint_, ring_, icon_;
};

// Keeps a list of answers as high as what it holds, up to the height at which it scrolls. A page around it may then
// give it another height.
class QuizAnswersFit final : public Component {
 public:
  static constexpr float Plain = 8, Clear = 46;  // room below the last answer; more where the list fades out
  static QuizAnswersFit& On(ScrollView& list);
  void SetMost(float height);  // where there is less room than usual
  // So high may be what a list of answers holds, for all of it to be seen.
  static float RoomIn(const ScrollView& list);
  // On phones, the rows of this column share the height that the list has left: they are for thumbs.
  static void LetGrow(Box& column);
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  void ShareRoom(float room) const;
  Ref<ScrollView> list_;
  float height_ = 0;  // the last one it gave
  float most_ = QuizLook::AnswersCap();
};

}  // namespace Quelt::Creator
