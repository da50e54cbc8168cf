/*
 * Small helpers that name the subject of a photo or scan, join words into one line, and set
 * colours and text limits on labels.
 */
#include "app/activity/kit/KitParts.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

std::string KitParts::SubjectOf(const RuntimeMadeObject& thing) {
  return (thing.node().Get<QueltCharacter>() ? "char:" : "object:") + thing.objectApiID;
}

Color KitParts::ColourOf(const std::string& hex) {
  return UI::QueltTheme::TryHex(hex).value_or(Color{0.13f, 0.83f, 0.93f, 1});
}

// The theme lets go of the colour first, so that it doesn't put its own over this one.
void KitParts::Tint(Label& words, Color colour) {
  if (auto* themed = words.node().Get<UI::QueltThemedText>()) themed->manageColor = false;
  words.SetColor(colour);
}

std::string KitParts::Joined(std::initializer_list<std::string> parts) {
  std::string all;
  for (const std::string& part : parts) {
    // The separator is added only when something already stands before it: "", "a", "", "b" give a
    // and b with one Between.
    if (!part.empty()) all += (all.empty() ? "" : Between) + part;
  }
  return all;
}

Label& KitParts::OneLine(Label& label) { return label.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis); }

}  // namespace Quelt::Creator
