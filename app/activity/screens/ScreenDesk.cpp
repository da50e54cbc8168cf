/*
 * Keeps the screens of a room in step with what the network and the app report. OnCreate hooks up
 * everything: notices show or enlarge something on one screen, changes of the room's table refresh
 * the screens they name, and other events only raise ScreenLists::Version. OnFrame looks from time
 * to time for pictures, films and PDFs that aren't screens yet and has AdoptMedia make them so.
 */
#include "app/activity/screens/ScreenDesk.h"

#include "app/activity/items/QueltItems.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/screens/ScreenLists.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/network/hub/ForPeople.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

bool ScreenDesk::ByScript(const RoomPlayer* by) {
  // These are the names under which RegisterScreenBlocks registers the commands, and both places
  // must keep the same spelling. The two notices below are checked with them.
  return QueltPlayers::ByScript(by, {"screens_show", "screens_show_text", "screens_grow", "screens_message"});
}

void ScreenDesk::Boot() { Scenes::Kept().Add("QueltMediaScreens").Add<ScreenDesk>(); }

void ScreenDesk::OnCreate() {
  using Screen = QueltObjectScreen;
  Net::OnNotice(
      Screen::SayShow, [](RoomPlayer*, const Screen::Personal& one) { Screen::ShowHere(one.id, one.content); },
      &ScreenDesk::ByScript);
  Net::KeepUntilHeard(Screen::SayShow);
  ForPeople::HearAgain(Screen::SayShow);
  Net::OnNotice(
      Screen::SayGrow,
      [](RoomPlayer*, const std::string& id) {
        if (Screen* screen = Screen::Find(id)) screen->Grow();
      },
      &ScreenDesk::ByScript);
  Net::RoomChanged->Listen(this, &ScreenDesk::OnRoomChanged);
  // What was shown to somebody alone is gone when they begin anew.
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    // Somebody who only rejoins keeps what was shown to them.
    if (!in || *Net::Rejoined) return;
    for (Screen* screen : std::vector(Screen::Present())) screen->Refresh(true);
  }));

  const auto changed = [] { ++*ScreenLists::Version; };
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>(this, [changed](RoomPlayer*, auto&) { changed(); }));
  Net::PlayerArrived->Listen(Action<RoomPlayer&>(this, [changed](RoomPlayer&) { changed(); }));
  Net::PlayerLeft->Listen(Action<RoomPlayer&>(this, [changed](RoomPlayer&) { changed(); }));
  // One's own steps count before the room has heard of them.
  QueltZonePresence::LocalEntered->Listen(Action<QueltZone&>(this, [changed](QueltZone&) { changed(); }));
  QueltZonePresence::LocalLeft->Listen(Action<QueltZone&, bool>(this, [changed](QueltZone&, bool) { changed(); }));
  QueltItems::TypeChanged->Listen(Action<const std::string&>(this, [changed](auto&) { changed(); }));
  QueltRecords::Changed->Listen(this, &ScreenDesk::OnRecordChanged);
}

void ScreenDesk::OnRoomChanged(const RoomTable& changes) {
  ++*ScreenLists::Version;
  for (const auto& [key, value] : changes) {
    const std::string* name = key.text();
    if (!name || !name->starts_with(QueltObjectScreen::ContentKey)) continue;
    // The id is what follows the first three characters, so this number goes with the length of
    // ContentKey.
    if (QueltObjectScreen* screen = QueltObjectScreen::Find(std::string_view(*name).substr(3))) screen->Refresh();
  }
}

// A picture that was a screen of its own may become one without a block again.
void ScreenDesk::OnRecordChanged(std::string_view, RuntimeMadeObject&) {
  ++*ScreenLists::Version;
  // Makes OnFrame look again even if the content version has stayed the same.
  waits_ = true;
}

void ScreenDesk::OnFrame() {
  if (content_ == *RuntimeMadeObject::ContentVersion && !waits_) return;
  if (Clock::RealTime() < nextMedia_ || !Net::Online()) return;
  // Changes that come in quick succession share one pass: after a pass at 10 s, those at 10.1 and
  // 10.5 s are both handled at 12 s. Time and version are noted before AdoptMedia, which may ask
  // for another pass through waits_.
  nextMedia_ = Clock::RealTime() + MediaSeconds;
  content_ = *RuntimeMadeObject::ContentVersion;
  ++*ScreenLists::Version;
  AdoptMedia();
}

void ScreenDesk::AdoptMedia() {
  waits_ = false;
  for (RuntimeMadeObject* element : std::vector(*RuntimeMadeObject::All)) {
    const auto* record = dynamic_cast<const TPDocument*>(element->objectData.get());
    if (!record || (record->Type != "IMG" && record->Type != "VID" && record->Type != "PDF")) continue;
    // Passes repeat, so an element that is already a screen must not get a second one.
    if (element->node().Get<QueltObjectScreen>()) continue;
    // Without an id, or while hidden, an element isn't made a screen yet. It keeps waits_ set, and
    // a later pass tries again.
    if (element->objectApiID.empty() || !element->node().shown())
      waits_ = true;
    else
      element->node().Add<QueltObjectScreen>();
  }
}

}  // namespace Quelt::Creator
