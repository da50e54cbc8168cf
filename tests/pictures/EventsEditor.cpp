/*
 * Photographs the older events editor as a visitor to an online room sees it, first at desktop
 * size, then at phone size. The list is opened first, then the form over its first event, then the
 * tasks tab. The rail and the French list belong to the desktop round alone.
 */
#include "app/interface/kit/QueltLoc.h"
#include "app/older/editor/QueltEventsScenariosUiManager.h"
#include "app/older/editor/QueltTriggerEventsUiManager.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

void SaveEditor(Visitor& who, const std::string& name) {
  who.Run(1.2);
  Picture::Shoot("older-editor-" + name + ".png");
}

}  // namespace

// Events by their groups, the form with what is missing, and the tasks.
PICTURE("older-editor") {
  for (bool phone : {false, true}) {
    Visitor mila;
    mila.Row(mila.FindScene("The old reception")).startOnlineDirectly();
    if (!mila.Arrive() || !mila.Appear()) std::printf("  nobody arrives\n");
    Picture::OnDevice(phone);
    Picture::SetSize(phone ? Vector2{1200, 540} : Vector2{1280, 720});
    if (!mila.Until([] { return QueltEventsScenariosUiManager::IsOffered(); }, 10)) std::printf("  no events\n");
    mila.Run(5);
    const std::string kind = phone ? "phone-" : "";
    if (!phone) SaveEditor(mila, "rail");
    QueltEventsScenariosUiManager& window = QueltEventsScenariosUiManager::Ensure();
    window.Open();
    SaveEditor(mila, kind + "list");
    QueltTriggerEventsUiManager& form = QueltTriggerEventsUiManager::Ensure();
    form.Edit(*QueltTriggerEventManager::queltEventsList().front());
    // The new condition is left as it comes, so the attempt to create the event has something
    // missing to show.
    form.AddConditionUi();
    mila.Run(0.2);  // nobody presses before they see it
    form.PhotonCreateEvent();
    SaveEditor(mila, kind + "form");
    window.studio().OpenTab("tasks");
    SaveEditor(mila, kind + "tasks");
    // The phone round ends here, with its window left open and the language untouched.
    if (phone) continue;
    window.Close();
    Quelt::UI::QueltLoc::SetLanguage("fr");
    QueltEventsScenariosUiManager::Ensure().Open();
    SaveEditor(mila, "french");
    // The phone round comes next and expects English.
    Quelt::UI::QueltLoc::SetLanguage("en");
  }
}
