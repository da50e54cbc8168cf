/*
 * Draws the bar of carried items and the row of buttons for the item looked at, and reads the
 * number keys. OnFrame drives it: it hides both panels while they aren't wanted, builds them on
 * first need, and redraws the bar only when stale_ was set by a listener, a changed slot count or
 * a time of being hidden. What can be done is looked up anew each frame and compared with deeds_,
 * so that its row is rebuilt only on a change. Phones get a single button instead of the bar, and
 * no row.
 */
#include "app/activity/hands/ItemBagHud.h"

#include "app/activity/cards/QueltInfoInput.h"
#include "app/activity/hands/ItemSlot.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/KeyLine.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/ToolButton.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "engine/input/Keyboard.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::ScreenPlace, UI::ScreenPlaces;

namespace {

constexpr int SlotsShown = 8, FewestNarrow = 4;
constexpr float HandSize = 72;

// How many slots of the bar have a use.
int SlotsToShow(const Node& bar) {
  const auto* screen = bar.Above<ScreenPlaces>();
  const float width = screen ? screen->node().Get<Box>()->width() : UI::QueltUiScale::Narrow;
  const int used = static_cast<int>(QueltBag::Contents().size()), limit = *QueltBag::Slots;
  // A narrow screen keeps one spare slot, a wide one only if the bag has no limit: 9 used then
  // give 10. On a narrow screen 2 used give 4, and 5 used give 6, which a limit of 5 cuts to 5.
  const int wanted =
      width < UI::QueltUiScale::Narrow ? std::max(used + 1, FewestNarrow) : std::max(used + (limit < 1), SlotsShown);
  return limit >= 1 ? std::min(wanted, limit) : wanted;
}

}  // namespace

bool ItemBagHud::Wanted() {
  return QueltCreatorNet::Online() && !EditMode::IsOn() &&
         (!QueltItem::Present().empty() || QueltBag::Hand() || !QueltBag::Contents().empty());
}

void ItemBagHud::OnCreate() {
  Instance = this;
  const auto stale = [this] {
    // The bar waits for the next frame, so that several changes cost one redraw. An open sheet is
    // filled at once.
    stale_ = true;
    if (sheet_ && sheet_->IsShown()) FillSheet();
  };
  QueltBag::Changed->Listen(this, stale);
  UI::QueltLoc::Changed().Listen(this, stale);
  QueltItems::TypeChanged->Listen(this, [stale](const std::string&) { stale(); });
}

void ItemBagHud::Build() {
  bar_ = ScreenPlaces::Add(ScreenPlace::Bag, "ItemBag");
  stale_ = true;
  if (DeviceManager::IsMobile()) return;
  keys_ = ScreenPlaces::Add(ScreenPlace::Bottom, "ItemKeys", 10);
  // The new row is empty, so the deeds it is compared with must be empty too; otherwise ShowDeeds
  // could find no change and leave it blank.
  deeds_ = {};
}

void ItemBagHud::OnFrame() {
  const bool shown = Wanted() && !DeviceManager::IsHeadset();
  if (!shown) {
    if (bar_) bar_->node().SetActive(false);
    if (keys_) keys_->node().SetActive(false);
    stale_ = true;  // whether the bar shows is decided when it is drawn
    return;
  }
  if (!bar_) Build();
  const int count = SlotsToShow(bar_->node());  // another one in a narrower window
  if (std::exchange(slots_, count) != count) stale_ = true;
  if (std::exchange(stale_, false)) Redraw();
  if (keys_) ShowDeeds();
  // The name must match the row made in Redraw. The width is taken over each frame, because it
  // follows the number of slots.
  if (const Node* bar = keyRow_ ? bar_->body().Child("Bar") : nullptr)  // none on phones
    keyRow_->Need<LayoutSize>().SetMinWidth(bar->Get<Box>()->width());
  NumberKeys();
}

void ItemBagHud::Redraw() {
  const ItemUnit* held = QueltBag::Hand();
  const auto& slots = QueltBag::Contents();
  const size_t carried = QueltBag::All().size();
  // OnFrame only ever switches the bar off; this line brings it back. With nothing carried, it
  // shows only if ShowEmpty is set.
  bar_->node().SetActive(*QueltBag::ShowEmpty || carried > 0);
  CreatorUI::Clear(bar_->body());
  if (DeviceManager::IsMobile()) {
    ItemSlot& button = ItemSlot::Make(bar_->body(), "BagButton", ItemSlot::Hand,
                                      {.size = 64, .unit = held, .count = static_cast<int>(carried)});
    if (!held) CreatorUI::Icon(button, "inventory_2", 44, ColorRole::TextPrimary);
    button.pressed = Action<>(&OpenSheet);
    return;
  }
  Box& row = CreatorUI::Row(bar_->body(), "Bar", 8, HandSize);
  Factory::Size(row, -1, HandSize, 0);  // no wider than its slots
  row.node().Add<ItemSlot>();           // what is dropped beside the slots goes into the bag
  ItemSlot& hand =
      ItemSlot::Make(row, "Hand", ItemSlot::Hand, {.size = HandSize, .unit = held, .marked = held != nullptr});
  if (!held) UI::QueltTooltipTarget::Explain(&hand, "items.bag.hand.tip");
  Factory::Size(Factory::Divider(row, "Line", true), 2, 52);
  for (int i = 0; i < slots_; ++i) {
    // The bar can have more slots than the bag fills; the rest are drawn empty. Of several units
    // in a slot the last is shown, with their count. Index 0 is labelled 1 and index 9 is labelled
    // 0, in step with Digits in NumberKeys; later slots have no key.
    const BagSlot* slot = i < static_cast<int>(slots.size()) ? &slots[static_cast<size_t>(i)] : nullptr;
    ItemSlot::Make(row, "Slot_" + std::to_string(i), i,
                   {.size = Slot,
                    .unit = slot ? &slot->back() : nullptr,
                    .count = slot ? static_cast<int>(slot->size()) : 0,
                    .key = i < 10 ? std::to_string((i + 1) % 10) : ""})
        .pressed = Action<>([i] { ItemSlot::TakeOut(i); });
  }
  CreatorUI::IconButton(row, "Open", "fullscreen", "items.bag.open.tip", Action<>(&OpenSheet), ControlSize::Medium,
                        ButtonVariant::Secondary);
}

// ---- keys

ItemBagHud::Deeds ItemBagHud::FindDeeds() {
  using Offer = QueltItemInput::Offer;
  const Offer offered = QueltItemInput::Offered();
  const ItemUnit* about = QueltItemInput::LookedAt();
  const auto def = about ? about->Def() : nullptr;
  const bool fits = QueltItemInput::FitsBag();
  Deeds now;
  if (QueltItemInput::HasKey())
    now.use = offered;
  else if (offered == Offer::Take || offered == Offer::PutDown)  // E does something else here: it talks to somebody
    now.byButton = offered;
  now.toBag = fits && offered == Offer::Take;
  // Relies on the order of the values in Offer: PutOn and whatever follows it count as things to
  // stow.
  now.stow = fits && offered >= Offer::PutOn;
  now.closer = def && def->lookCloser && !QueltInfoInput::Aiming();
  // The name is set only if something can be done. Otherwise, merely looking at an item would make
  // this differ from Deeds(), and a row with nothing but a name would appear.
  if (def && now != Deeds()) now.thing = def->Name();
  // Comes last, since it applies only if nothing else can be done, the hand is empty and the bag
  // is not.
  if (now == Deeds() && !QueltBag::Hand() && !QueltBag::Contents().empty())
    now.fromBag = QueltDropSpot::InReach() != nullptr;  // what can be put there lies in it
  return now;
}

// The prompt of the thing holds all that can be done with it. Where E does something else, such as sitting down, the
// rest stands at the foot of the screen.
void ItemBagHud::ShowDeeds() {
  const Deeds now = FindDeeds();
  const bool byPrompt = now.use != QueltItemInput::Offer::None;
  keys_->node().SetActive(!byPrompt && now != Deeds());
  // The name of the thing is compared as well, so turning to an item with another name rebuilds
  // the row even if the same can be done with it.
  if (std::exchange(deeds_, now) == now) return;
  CreatorUI::Clear(keys_->body());
  if (now.fromBag) {
    UI::KeyLine::Add(keys_->body(), "Keys", TextRole::BodySmall, ColorRole::TextSecondary).Say("items.keys.fromBag");
    return;
  }
  const auto labelOf = [](const char* letter, Key usual) {
    // The label is that of the key which prints the letter on this keyboard; if there is none,
    // that of the usual key.
    const Key key = Keyboard::Printing(letter);
    return Keyboard::Label(key == Key::None ? usual : key);
  };
  std::vector<QueltWorldPrompt::Deed> deeds;
  if (now.toBag || now.stow)
    deeds.push_back(
        {now.toBag ? "items.keys.toBag" : "items.keys.stow", labelOf("q", Key::Q), &QueltItemInput::PutInBag});
  if (now.closer) deeds.push_back({"items.keys.closer", labelOf("r", Key::R), &QueltItemInput::LookCloser});
  // The prompt takes the deeds over, even an empty list, and the row at the foot stays cleared and
  // hidden.
  if (byPrompt) return QueltItemInput::OfferAlso(deeds);
  Node& row = Factory::Rect(keys_->body(), "Keys");
  Factory::Row(row, 10).SetExpand(false, false);
  Factory::Size(row, -1, -1, 0);  // its buttons share what it has, and don't ask for more
  CreatorUI::Words(row, now.thing, TextRole::BodyStrong).SetWrap(false).SetTags(false);
  // The key is taken by something else here, so this button is made without a key label.
  if (now.byButton != QueltItemInput::Offer::None) {
    const bool takes = now.byButton == QueltItemInput::Offer::Take;
    Factory::FillWidth(KeyButton(row, takes ? "items.prompt.take" : "items.prompt.putDown",
                                 takes ? "front_hand" : "download", "", Action<>(&QueltItemInput::Use)));
  }
  for (const auto& deed : deeds)
    Factory::FillWidth(KeyButton(row, deed.textKey, deed.act == &QueltItemInput::LookCloser ? "search" : "inventory_2",
                                 deed.key, Action<>(deed.act)));
  keyRow_ = row;
}

void ItemBagHud::NumberKeys() {
  static constexpr Key Digits[]{Key::Digit1, Key::Digit2, Key::Digit3, Key::Digit4, Key::Digit5,
                                Key::Digit6, Key::Digit7, Key::Digit8, Key::Digit9, Key::Digit0};
  // Digits that are typed into a field, or pressed during a popup, a talk or an open window, must
  // not take things out of the bag.
  if (DeviceManager::IsMobile() || UI::QueltPopup::IsOpen() || Editing::EditTypingFocus::Active() ||
      ScreenPlaces::Talking() || (*ScreenPlaces::WindowOpen)())
    return;
  for (int i = 0; i < static_cast<int>(std::size(Digits)); ++i) {
    // The place in Digits is the index of the slot: key 1 takes from slot 0, key 0 from slot 9.
    // With 3 slots filled, only the keys 1 to 3 do something.
    if (Keyboard::WentDown(Digits[i]) && i < static_cast<int>(QueltBag::Contents().size())) ItemSlot::TakeOut(i);
  }
}

}  // namespace Quelt::Creator
