/*
 * Builds the inspector page for the setup values of one lab object. Build lays out a row for each
 * parameter that applies, then an angle row if a LabTurn sits below the object, then the tool
 * buttons. A change is stored on the object with SetSetup, and the tab is then rebuilt, so the
 * rows follow from the stored values and the page keeps no copy of them.
 */
#include "app/lab/studio/LabSettingsTab.h"

#include "app/lab/card/LabCard.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabScene.h"
#include "app/lab/core/LabTurn.h"
#include "app/lab/studio/LabSceneWindow.h"
#include "app/lab/studio/LabSnap.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltInspectorTabs.h"

namespace Quelt::Interactables {

using namespace Creator;
using Factory = UI::QueltUIFactory;

bool LabSettingsTab::Applies(const RuntimeMadeObject& object) const { return object.node().Get<LabObject>(); }

// The text holds the object's written block and also the substances the scene offers, so it
// differs when either of them changes, even if the object itself was left alone.
std::string LabSettingsTab::Said(const RuntimeMadeObject& object) const {
  const auto* lab = object.node().Get<LabObject>();
  if (!lab) return "";
  std::string said = Record::Write(lab->Block(), Record::Blocks);
  for (const std::string& offered : LabScene::Settings().substances) said += " " + offered;
  return said;
}

void LabSettingsTab::Build(Node& page, RuntimeMadeObject& object) {
  auto* lab = object.node().Get<LabObject>();
  if (!lab || !lab->Def()) return;
  // What has no name of its own goes by its kind already.
  if (NameOf(object) != QueltLoc::Get(lab->Def()->NameKey())) CreatorUI::Overline(page, lab->Def()->NameKey());
  CreatorUI::Hint(page, "lab.settings.hint");
  for (const ParamDef& param : lab->Def()->parameters) {
    // A parameter without a showIf is shown in every case. The condition is asked only here, so a
    // row that depends on another value comes or goes with the next rebuild.
    if (!param.showIf || param.showIf(*lab)) AddRow(page, *lab, param);
  }
  if (object.node().Below<LabTurn>()) AddAngle(page, *lab);
  AddTools(page, *lab);
}

void LabSettingsTab::AddRow(Node& page, LabObject& lab, const ParamDef& param) {
  Box& line = CreatorUI::Row(page, param.key + "Line", 8);
  LabRows::AccessIcon(line, lab, param, {this, [this] { QueltInspectorTabs::Rebuild(Id()); }});
  Box& body = CreatorUI::Column(line, "Body", 6);
  Factory::Size(body, 10, -1, 1);
  LabRows::Build(body, lab, param, lab.SetupValue(param.key), true,
                 {&lab, [this, &lab, key = param.key](const Json& value) {
                    // The key was copied into the callback, which runs long after this method's
                    // arguments are gone.
                    lab.SetSetup(key, value);
                    QueltInspectorTabs::Rebuild(Id());
                  }});
}

void LabSettingsTab::AddAngle(Node& page, LabObject& lab) {
  Box& body = CreatorUI::Column(CreatorUI::Row(page, "AngleLine", 8), "Body", 6);
  Factory::Size(body, 10, -1, 1);
  const Json& angle = lab.SetupValue("angle");
  // An angle that was never set is null and is shown as 0. Of the two callbacks, the first stores
  // the angle and rebuilds, while the second only hands the number to LabTurn::Try.
  LabRows::Build(
      body, lab, LabRows::Angle(lab), angle.is_null() ? Json(0) : angle, true,
      {&lab,
       [this, &lab](const Json& value) {
         // A value that is no number counts as 0. What LabTurn::Snap returns is stored, not the
         // number as entered, and the rebuild then shows it.
         lab.SetSetup("angle", FromFloat(LabTurn::Snap(lab, static_cast<float>(AsNumber(value).value_or(0)))));
         QueltInspectorTabs::Rebuild(Id());
       }},
      {&lab, [&lab](const Json& value) { LabTurn::Try(lab, static_cast<float>(AsNumber(value).value_or(0))); }});
}

void LabSettingsTab::AddTools(Node& page, LabObject& lab) {
  Box& grid = CreatorUI::Grid(page, "Tools", {300, 36}, 8);
  auto tool = [&](const char* key, const char* icon, const Action<>& press,
                  ButtonVariant variant = ButtonVariant::Secondary) -> QueltButton& {
    QueltButton& button = CreatorUI::Button(grid, key, variant, icon, press, ControlSize::Small);
    LabRows::FillCell(button);
    return button;
  };
  tool("lab.settings.tryCard", "touch_app", {&lab, [&lab] { LabCard::Open(lab); }});
  // Read once, so that label, selection and the press agree: the press sets the opposite of what
  // the button showed. The rebuild then renews all three.
  const bool preview = *LabEdit::Preview;
  tool(preview ? "lab.settings.previewOff" : "lab.settings.preview", "visibility",
       {this,
        [this, preview] {
          LabEdit::Preview = !preview;
          QueltInspectorTabs::Rebuild(Id());
        }})
      .SetSelected(preview);
  tool("lab.settings.drop", "vertical_align_bottom", {&lab, [&lab] { LabSnap::ToSurface(lab); }});
  tool("lab.scene.open", "tune", &LabSceneWindow::Open, ButtonVariant::Ghost);
}

}  // namespace Quelt::Interactables
