/*
 * Makes hunts known to the editor and starts them. While loading, it registers the kind of record,
 * its tab, its panel and four checks that list unfinished hunts for their makers. Boot and the
 * card that shows hunts wait until the first scene is there.
 */
#include "app/activity/hunts/HuntCard.h"
#include "app/activity/hunts/HuntTab.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/ListMakers.h"
#include "app/room/RoomTool.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

namespace {

// An item that several hunts report is listed once for each of them.
std::vector<QueltSceneCheck::Unfinished> ThingsForOneAlone() {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const QueltHunt* hunt : QueltHunt::Present()) {
    for (const QueltItem* item : hunt->OnlyOnce()) found.push_back({item->Name(), item->element(), QueltItem::Kind});
  }
  return found;
}

std::vector<QueltSceneCheck::Unfinished> HuntsForNothing() {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const QueltHunt* hunt : QueltHunt::Present()) {
    if (!hunt->Total()) found.push_back({hunt->Name(), hunt->element(), QueltHunt::Kind});
  }
  return found;
}

// Runs one test over the hunts and lists those it is true for. Hunts that seek nothing are left
// out, as HuntsForNothing already reports them and they would appear twice.
std::vector<QueltSceneCheck::Unfinished> HuntsThat(bool (*lack)(const QueltHunt&)) {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const QueltHunt* hunt : QueltHunt::Present()) {
    if (hunt->Total() && lack(*hunt)) found.push_back({hunt->Name(), hunt->element(), QueltHunt::Kind});
  }
  return found;
}

std::vector<QueltSceneCheck::Unfinished> HuntsForTooMuch() {
  // A hunt for five apples where only three can be come by is listed, as 3 is less than 5.
  return HuntsThat([](const QueltHunt& hunt) { return hunt.CanFind() < hunt.Total(); });
}

std::vector<QueltSceneCheck::Unfinished> HuntsThatNothingStarts() {
  return HuntsThat([](const QueltHunt& hunt) { return !hunt.IsStarted(); });
}

}  // namespace

void StartActivityHunts(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltHunt>(QueltHunt::Kind);
    QueltInspectorTabs::Register<HuntTab>();
    ListMakers::Add("hunts", {"hunts"});
    QueltEditRail::Add<QueltHuntsPanel>({.id = "hunts",
                                         .group = RoomTool::Group::Activities,
                                         .order = 3,
                                         .icon = "explore",
                                         .label = "items.hunt.panel.title"});
    QueltSceneCheck::Add({"explore", "check.hunt.single", &ThingsForOneAlone});
    QueltSceneCheck::Add({"explore", "check.hunt.empty", &HuntsForNothing});
    QueltSceneCheck::Add({"explore", "check.hunt.tooFew", &HuntsForTooMuch});
    QueltSceneCheck::Add({"explore", "check.hunt.noStart", &HuntsThatNothingStarts});
  });
  start.AfterFirstScene(&QueltHunt::Boot);
  start.AfterFirstScene([] { Scenes::Kept().Add("QueltHuntCard").Add<HuntCard>(); });
}
