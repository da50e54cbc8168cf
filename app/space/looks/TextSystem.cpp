/*
 * Applies to a text element what the room's calls say about it. The handlers for words, size and
 * colour change what is shown and write the same value into the element's TPTexte record through
 * Author, while the two for the plate go to QueltTextPlate::Flow. SayHere lays other words over
 * the room's for this device only, and SayAsRoom takes them off again.
 */
#include "app/space/looks/TextSystem.h"

#include "app/interface/kit/QueltTheme.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/looks/QueltTextPlate.h"
#include "app/space/nodes/EditPivotAnchor.h"
#include "app/space/nodes/ElementText.h"
#include "base/Numbers.h"

namespace {
// Whoever moves it next sets it down by the size that it has now.
void MeasureAnew(const Node& thing) {
  if (auto* anchor = thing.Get<EditPivotAnchor>()) anchor->Renew();
}
}  // namespace

void TextSystem::OnCreate() {
  NetView* view = node().Get<NetView>();
  // The handlers are registered only where both components exist, so element() may dereference
  // without a check.
  if (!view || !node().Get<RuntimeMadeObject>()) return;
  Calls& calls = view->view().calls;
  calls.Add("UpdateTextMessage", this, &TextSystem::UpdateTextMessage);
  calls.Add("UpdateTextSize", this, &TextSystem::UpdateTextSize);
  calls.Add("UpdateTextColor", this, &TextSystem::UpdateTextColor);
  calls.Add("UpdateTextBackgroundShown", this, &TextSystem::UpdateTextBackgroundShown);
  calls.Add("UpdateTextBackgroundColour", this, &TextSystem::UpdateTextBackgroundColour);
}

RuntimeMadeObject& TextSystem::element() const { return *node().Get<RuntimeMadeObject>(); }
ElementText* TextSystem::text() const { return node().Below<ElementText>(); }

void TextSystem::SayHere(const std::string& words) {
  if (!text()) return;
  // Kept at the first call only. At a second one the label already shows the local words, which
  // would then pass for the room's.
  if (!roomSays_) roomSays_ = text()->label->text();
  text()->SetText(words);
}

void TextSystem::SayAsRoom() {
  const std::optional<std::string> words = std::exchange(roomSays_, std::nullopt);
  if (words && text()) text()->SetText(*words);
}

void TextSystem::UpdateTextMessage(const std::string& words, const SentBy& by) {
  // SayAsRoom would otherwise bring back words that this message has replaced.
  roomSays_.reset();
  toldAt_ = by.at;
  if (text()) text()->SetText(words);
  MeasureAnew(node());
  element().Author<TPTexte>(by, [&](TPTexte& record) { record.Text = words; });
}

void TextSystem::UpdateTextSize(float size, const SentBy& by) {
  if (text()) text()->SetSize(size);
  MeasureAnew(node());
  element().Author<TPTexte>(by, [&](TPTexte& record) { record.Taille = Numbers::Format(size); });
}

void TextSystem::UpdateTextColor(const std::string& colour, const SentBy& by) {
  const std::optional<Color> parsed = Quelt::UI::QueltTheme::TryHex(colour);
  // A colour that can't be read is neither shown nor recorded.
  if (!parsed) return;
  if (text()) text()->SetColor(*parsed);
  element().Author<TPTexte>(by, [&](TPTexte& record) { record.Couleur = colour; });
}

void TextSystem::UpdateTextBackgroundShown(bool shown, const SentBy& by) {
  plateToldAt_ = by.at;
  QueltTextPlate::Flow(node(), shown, "");
}

void TextSystem::UpdateTextBackgroundColour(const std::string& colour, const SentBy& by) {
  plateToldAt_ = by.at;
  QueltTextPlate::Flow(node(), {}, colour);
}
