/*
 * Turns a text with bracketed keys into a row of labels and drawn caps. Say keeps the text's key
 * and arguments, so that Show can look it up again when the language changes or the line is
 * enabled; Write takes finished words, removes the old parts and builds new ones. Key and Cap also
 * serve alone, for a key in any other row.
 */
#include "app/interface/kit/KeyLine.h"

#include <cmath>

#include "app/interface/kit/QueltUIFactory.h"
#include "base/Text.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {
constexpr float Between = 6;
}

KeyLine& KeyLine::Add(Node& parent, std::string name, TextRole role, ColorRole colour, float letters) {
  Node& row = Factory::Rect(parent, std::move(name));
  Factory::Row(row, Between).SetExpand(false, false);
  return row.Add<KeyLine>([&](KeyLine& line) {
    line.role_ = role;
    line.colour_ = colour;
    line.letters_ = letters;
  });
}

void KeyLine::Say(std::string_view textKey, QueltLoc::Arguments arguments) {
  textKey_ = textKey;
  arguments_ = std::move(arguments);
  Show();
}

void KeyLine::Show() {
  // A line that was filled by Write alone keeps its words here. After Say, however, the next Show
  // puts the key's text back over whatever Write has set.
  if (!textKey_.empty()) Write(QueltLoc::Get(textKey_, arguments_));
}

void KeyLine::Write(std::string_view words) {
  constexpr float Taller = 1.4f;  // than letters
  // The same words again leave the parts as they are, and written isn't raised.
  if (words_ == words) return;
  words_ = words;
  while (!node().children().empty()) DestroyNow(*node().children().front());
  const QueltTheme* theme = QueltThemes::Current();
  // Its own size comes first, then the role's. Without a theme, 20 / 1.4 gives letters for which a
  // cap is 20 high again.
  const float letters = letters_ > 0 ? letters_ : theme ? theme->Resolve(role_).size : High / Taller;
  while (!words.empty()) {
    // "[E] take" gives nothing before the bracket, the key E, then " take" as the rest. A bracket
    // that isn't closed is written out as words.
    const size_t from = words.find('['), to = words.find(']', from);
    AddWords(words.substr(0, to == words.npos ? to : from));
    if (to == words.npos) break;
    Key(node(), words.substr(from + 1, to - from - 1), std::round(letters * Taller));
    words.remove_prefix(to + 1);
  }
  written();
}

void KeyLine::AddWords(std::string_view part) {
  if (Text::IsBlank(part)) return;
  // Spaces at the ends can go, as the row keeps its parts 6 apart.
  Label& label = Factory::Text(node(), "Words", role_, "", Text::Trim(part), Align::MiddleLeft);
  auto& look = *label.node().Get<QueltThemedText>();
  look.SetColor(colour_);
  if (letters_ > 0) {
    look.keepAuthoredSize = true;
    label.SetSize(letters_);
  }
  label.SetWrap(false).SetTags(false).pointerTarget = false;
  // Two spaces at the end ask for more room: 6 + 6 + 6 = 18 before the next part. A part of spaces
  // alone has already returned.
  if (part.ends_with("  ")) Factory::Size(Factory::Rect(node(), "Gap"), Between, 1);
}

void KeyLine::OnEnable() {
  QueltLoc::Changed().Listen(this, &KeyLine::Show);
  // The language may have changed while nobody listened.
  Show();
}

void KeyLine::OnDisable() { QueltLoc::Changed().Stop(this, &KeyLine::Show); }

// ---- a key

Image& KeyLine::Cap(Node& row, float height) {
  // At a height of 20, the radius is 4 and the room on either side 6.
  const float radius = std::round(height / 5), beside = std::round(height * 0.3f);
  Image& cap = Factory::Panel(row, "Key", ColorRole::SurfaceSunken, radius);
  cap.pointerTarget = false;
  Factory::Row(cap, 6, {beside, beside, 0, 0}, Align::MiddleCenter);
  // At least as wide as high, so a single letter gets a square cap and a longer label widens it.
  Factory::Size(cap, -1, height).SetMinWidth(height).SetMinHeight(height);
  Image& edge = Factory::Outline(cap, "Edge", ColorRole::BorderStrong, radius, height < 36 ? 1 : 2);
  Factory::Stretch(edge.box());
  edge.pointerTarget = false;
  // Ignored by the cap's row, or the edge would take a place beside the label instead of lying
  // around it.
  Factory::Size(edge).SetIgnored(true);
  return cap;
}

Image& KeyLine::Key(Node& row, std::string_view label, float height) {
  Image& cap = Cap(row, height);
  Label& words = Factory::Text(cap, "Label", TextRole::BodyStrong, "", label, Align::MiddleCenter);
  words.node().Get<QueltThemedText>()->keepAuthoredSize = true;
  words.SetSize(height * 0.66f).SetWrap(false).SetTags(false).pointerTarget = false;
  return cap;
}

}  // namespace Quelt::UI
