/*
 * Connects the tours with the rest of the program at its start. Other modules keep lists of
 * questions, such as who grants editing or whether the screen is busy, and the tours add their
 * answers here, so those modules needn't know them. The listeners are put in place before the
 * first scene, so that its loading is heard too.
 */
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/session/QueltTutorialSession.h"
#include "app/classroom/tours/LanternPost.h"
#include "app/classroom/tours/QueltCoach.h"
#include "app/classroom/tours/QueltTutorialDirector.h"
#include "app/classroom/tours/QueltTutorialVoice.h"
#include "app/classroom/tours/QueltWorldTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/settings/QueltSettingsPanel.h"
#include "engine/bundles/LocalCatalogue.h"
#include "engine/bundles/Resources.h"
#include "engine/scene/Program.h"

using namespace Quelt::Tutorial;

namespace {

void LabelVoices() {
  // For the code "en" this looks in Tutorial/Voice/en, the folder in which Address() places a
  // line. Published() looks for the label that is given here.
  for (const auto& language : Quelt::UI::QueltLoc::Available) {
    for (std::string& line : Resources::Paths(std::string(QueltTutorialVoice::Folder).append(language.code)))
      LocalCatalogue::Label(std::string(QueltTutorialVoice::Label), std::move(line));
  }
}

}  // namespace

void StartClassroomTours(Start& start) {
  start.BeforeFirstScene(&LabelVoices);
  start.Loaded(&TourIsland::AddTemplates);
  start.BeforeFirstScene([] { ScenePermissionService::GrantedByTour->Add(&QueltTutorialSession::GrantsEditing); });
  start.BeforeFirstScene([] { ScreenBusy::With->Add(&QueltWorldTour::IsRunning); });
  start.BeforeFirstScene([] { Quelt::UI::ScreenNews::Wait->Add(&QueltCoach::Explains); });
  start.BeforeFirstScene([] {
    // Either may be true without the other, so the frame is told of both.
    for (const auto speaks : {&QueltWorldTour::IsRunning, &QueltCoach::Explains})
      Quelt::UI::FaintFrame::IsPointedOut->Add(speaks);
  });
  start.BeforeFirstScene([] { PCPlayerUiManager::TellsOfLegs->Add(&QueltWorldTour::IsRunning); });
  start.BeforeFirstScene(&QueltWorldTourEntry::Boot);
  start.BeforeFirstScene(&QueltTutorialDirector::Boot);
  start.BeforeFirstScene(&LanternPost::Boot);
  start.Loaded([] {
    // The director looks at the room one is in and asks about leaving where needed, so these
    // entries need no conditions of their own.
    Quelt::UI::QueltSettingsPanel::AddTour(
        {"HomeTour", "home", "tutorial.ui.homeTour", Action<>(&QueltTutorialDirector::RequestHomeTour)});
    Quelt::UI::QueltSettingsPanel::AddTour(
        {"WorldTour", "view_in_ar", "settings.tours.world", Action<>(&QueltTutorialDirector::RequestWorldTour)});
  });
}
