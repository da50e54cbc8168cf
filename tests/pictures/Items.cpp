/*
 * Plays through a scene with things to take: they go into the bag, from there onto a drop spot,
 * and are then shown in the sheet, the library and the editor. Visit brings the visitor in and
 * waits until the things can be used; Take relies on that and waits for the bag to grow. The long
 * block is one chain, where later pictures depend on what was taken and put down earlier.
 */
#include "app/activity/hands/ItemBagHud.h"
#include "app/activity/items/ItemStudio.h"
#include "app/activity/items/ItemsSection.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// Gives the first thing present with this name, or null if there is none; several may share a
// name.
QueltItem* Thing(std::string_view name) {
  for (QueltItem* item : QueltItem::Present()) {
    if (IsCalled(item->element().myName, name)) return item;
  }
  return nullptr;
}

// Being in the room is not enough: the blocks use the apples' definition and the first drop spot
// without asking again, so both are waited for here.
bool Visit(Visitor& who) {
  who.Row(who.FindScene("The film of the month")).startOnlineDirectly();
  return who.Arrive() && who.Appear() && who.Until([] {
    const QueltItem* apples = Thing("Apples");
    return apples && apples->Def() && !QueltDropSpot::Present().empty();
  });
}

// Success is measured by the bag having more entries than before, within 10. The count is
// therefore read ahead of taking. It also decides the flag: false for the first thing into an
// empty bag, true from the second on.
bool Take(Visitor& who, std::string_view name) {
  const size_t before = QueltBag::All().size();
  QueltItemRoom::Take(*Thing(name), before > 0);
  return who.Until([&] { return QueltBag::All().size() > before; }, 10);
}

}  // namespace

// Jonas' snack bar: what one takes, what belongs on the counter, and what one hunts for.
PICTURE("items") {
  Visitor jonas("jonas");
  Picture::SetSize({1920, 1080});
  if (!Visit(jonas)) return;
  PlayerMovement::Instance()->changeMyPosition({2.6f, 0, -0.9f});
  Picture::Save(jonas, "items-shop");
  for (const char* name : {"Lemonade", "Apples", "Apples", "Key", "Lost ticket"}) Take(jonas, name);
  Picture::Save(jonas, "items-bag");
  QueltDropSpot& bar = *QueltDropSpot::Present()[0];
  bar.PutHand();
  // The spot must have counted the first thing before the next is taken out, since TakeOut goes by
  // the place in the bag as it is at that moment.
  jonas.Until([&] { return bar.Count() == 1; }, 10);
  QueltBag::TakeOut(0, true);
  bar.PutHand();
  jonas.Run(1);
  QueltBag::TakeOut(1, true);
  bar.PutHand();
  Picture::Save(jonas, "items-spot");
  ItemBagHud::OpenSheet();
  Picture::Save(jonas, "items-sheet");
  // The sheet stays open while the language changes, so the picture shows that its words follow.
  Quelt::UI::QueltLoc::SetLanguage("fr");
  Picture::Save(jonas, "items-sheet-french");
  Quelt::UI::QueltLoc::SetLanguage("en");
  jonas.Run(0.2);
  jonas.stage.Click("QueltItemBagSheet/Card/Head/Close");
  // The result itself is not kept; MineRead tells when the list is there for the library.
  QueltItems::LoadMine().Forget();
  jonas.Until([] { return QueltItems::MineRead(); });
  QueltLibrary::Open("items");
  Picture::Save(jonas, "items-library");
  QueltLibrary::Close();
  Picture::Edit(jonas);
  jonas.Run(1);
  (*CreatorEdit::choose)(Thing("Apples")->element(), true);
  jonas.Run(2);
  Picture::Save(jonas, "items-tab");
  ItemsSection::OpenAny(Thing("Apples")->block().type);
  Picture::Save(jonas, "items-studio");
}

PICTURE("items-phone") {
  Visitor jonas("jonas");
  Picture::SetSize({1200, 540});
  // Told before the visit, so the room is entered as on a phone.
  Picture::OnDevice(true);
  if (!Visit(jonas)) return;
  for (const char* name : {"Apples", "Apples", "Lost ticket"}) Take(jonas, name);
  Picture::Save(jonas, "items-phone");
  ItemBagHud::OpenSheet();
  Picture::Save(jonas, "items-phone-sheet");
}
