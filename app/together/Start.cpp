/*
 * Hooks the social part into the program before the first scene: the component that shows news, a
 * room tool that toggles the people window, and a status line on the wrist menu. The tool and the
 * status line read their numbers through functions, so nothing here has to be told of changes.
 */
#include "app/room/RoomTool.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/together/QueltPeopleHub.h"
#include "app/together/QueltSocialUi.h"
#include "app/together/friends/QueltRoomPeople.h"
#include "app/together/friends/QueltSocialRunner.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Social;
using Quelt::UI::QueltLoc;

namespace {

void OpenOnWrist() {
  // The wrist page borrows the window's modal, and Modal gives one only while the window is open.
  // It therefore has to be opened first.
  if (!QueltPeopleHub::IsOpen()) QueltPeopleHub::Open();
  QueltWristMenu::Instance->OpenPage(
      LentPanel::OfModal("people.title", &QueltPeopleHub::Modal, Action<>(&QueltPeopleHub::Close), 0.72f));
}

std::string WristWords() {
  const int here = QueltRoomPeople::Count(), waiting = QueltSocialUi::Waiting();
  // Alone in a room or signed out there is no line at all, even if requests wait. With 3 people
  // here and 2 requests, both parts are joined by the dot.
  if (!QueltSocialRunner::SignedIn() || here == 0) return {};
  const std::string words = QueltLoc::Plural("people.status.here", here, {here});
  return waiting == 0 ? words : words + "  ·  " + QueltLoc::Plural("people.status.waiting", waiting, {waiting});
}

}  // namespace

void StartTogether(Start& start) {
  start.BeforeFirstScene([] {
    Scenes::Kept().Add("QueltSocialUi").Add<QueltSocialUi>();
    RoomTools::Add({.id = "Friends",
                    .group = RoomTool::Group::Top,
                    .icon = "group",
                    .label = "people.title",
                    .tip = "people.room.tip",
                    .press = &QueltPeopleHub::Toggle,
                    .shown = [] { return QueltSocialRunner::SignedIn() && QueltRoomPeople::Count() > 0; },
                    .lit = &QueltPeopleHub::IsOpen,
                    .number = &QueltRoomPeople::Count,
                    .badge = &QueltSocialUi::Waiting,
                    .inPlay = true,
                    .wrist = {.press = &OpenOnWrist, .staysOpen = true}});
    QueltWristMenu::AddStatus("people", "group", &WristWords);
  });
}
