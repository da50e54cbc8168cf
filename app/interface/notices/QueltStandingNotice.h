#pragma once
#include <functional>
#include <map>
#include <vector>

#include "app/interface/kit/QueltTheme.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

class ProgressBar;

// States that last, in sight until they end: frozen, muted, a download under way.
class QueltStandingNotice final : public Component {
 public:
  static constexpr std::string_view Frozen = "frozen", Muted = "muted";

  // Shows the notice of a key, or gives it other texts. An edge makes the whole screen look cold.
  static void Raise(std::string_view key, char32_t glyph, std::string_view title, std::string_view detail = {},
                    ColorRole tint = ColorRole::Info, bool edge = false);
  // The same, in the language that is chosen meanwhile, too.
  struct Words {
    std::string title, detail;
  };
  static void Raise(std::string_view key, char32_t glyph, std::function<Words()> say, ColorRole tint = ColorRole::Info,
                    bool edge = false);
  static void Press(std::string_view key, Action<> press);    // what a click or a tap on it does
  static void Progress(std::string_view key, float through);  // 0 to 1; below 0 takes its line away
  static void Lower(std::string_view key);
  static float Reach();  // how much room they take below the bars

  void OnEnable() override { shown_ = 0; }
  void OnFrame() override;

 private:
  struct Sign {
    Ref<Box> pill;
    Ref<Label> title, detail;
    Ref<ProgressBar> bar;
    std::function<Words()> say;
  };
  static QueltStandingNotice& Ensure();
  static void Write(const Sign& sign, std::string_view title, std::string_view detail);
  void SayAgain();
  Sign Build(char32_t glyph, ColorRole tint);
  void ShowEdge(bool cold);
  void Measure(std::vector<Vector2>& sizes) const;

  std::map<std::string, Sign, std::less<>> signs_;
  Ref<Node> stack_;
  Ref<Image> vignette_;
  Ref<Group> group_;
  float shown_ = 0;
  bool cold_ = false;
};

// Makes a pill of an older label that passes messages: seen only while the label says something.
class QueltNoticePill final : public Component {
 public:
  Ref<Label> label;
  static QueltNoticePill* Wrap(Label* label, Node* under, float scale = 1);
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  Ref<Group> group_;
  float shown_ = 0;
};

// Hides an older status label while it is blank, and gives it the theme's colour for good or bad news.
class QueltSaidBriefly final : public Component {
 public:
  Ref<Label> label;
  void OnLateFrame() override;
};

}  // namespace Quelt::UI
