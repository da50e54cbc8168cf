/*
 * Builds a list of keys in a corner of the window and lets a key hide and show it. Show makes the
 * canvas, the card and a line for each of Rows, and then hands the card to the component whose
 * OnFrame switches it.
 */
#include "app/people/headset/KeysOfHands.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "engine/input/Keyboard.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// The keys are either the name of a text, which starts with "headset.", or are shown as they
// stand.
struct Row {
  std::string_view keys, words;
};
constexpr Row Rows[] = {
    {"headset.keys.mouse", "headset.keys.point"},
    {"headset.keys.rightMouse", "headset.keys.look"},
    {"W A S D", "headset.keys.walk"},
    {"← →", "headset.keys.turn"},
    {"↑", "headset.keys.teleport"},
    {"headset.keys.space", "headset.keys.use"},
    {"C", "headset.keys.crouch"},
    {"Q  E", "headset.keys.grab"},
    {"headset.keys.wheel", "headset.keys.tilt"},
    {"Tab", "headset.keys.menu"},
    {"T", "headset.keys.wrist"},
    {"headset.keys.shiftWalk", "headset.keys.steps"},
    {"F  X  Z", "headset.keys.left"},
    {"H", "headset.keys.hide"},
};

}  // namespace

void KeysOfHands::Show() {
  Canvas& canvas = MakeOverlay("KeysOfHands", 32000);
  canvas.node().Add<InWindowOnly>();
  Image& card = Factory::Panel(canvas, "Card", ColorRole::SurfaceSunken, 10);
  card.pointerTarget = false;
  card.node().SetLocalScale(One * 0.75f);  // beside the panel: letters are as large as for eyes in a headset
  card.box().SetAnchors({0, 0}).SetPivot({0, 0}).SetAnchoredPosition({16, 16}).SetSize({360, 100});
  if (auto* themed = card.node().Get<QueltThemedImage>()) {
    themed->opacity = 0.8f;
    themed->Apply();
  }
  Factory::Column(card, 3, {14, 14, 10, 10});
  // The height now follows from the lines, so the 100 set above is only a start.
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  for (const Row& row : Rows) {
    Box& line = Factory::Rect(card, "Row");
    Factory::Row(line, 10);
    // "headset.keys.space" is looked up as a text, while "Q  E" goes in as plain letters.
    const bool named = row.keys.starts_with("headset.");
    Label& keys = Factory::Text(line, "Keys", TextRole::Label, named ? row.keys : "", named ? "" : row.keys);
    Factory::Size(keys, 130);
    Factory::Text(line, "Words", TextRole::BodySmall, row.words);
  }
  // The component sits on the canvas and hides the card below it. On the card it would switch off
  // its own node.
  canvas.node().Add<KeysOfHands>().list_ = card.node();
}

void KeysOfHands::OnFrame() {
  // While somebody types, H is a letter.
  if (Keyboard::WentDown(Key::H) && !Quelt::Editing::EditTypingFocus::Active()) list_->SetActive(!list_->active());
}
