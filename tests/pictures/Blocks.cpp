#include "tests/support/app/Blocks.h"

#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/canvas/CobbleDropdownPopup.h"
#include "app/blocks/workspace/names/MessageCreatorPanel.h"
#include "app/blocks/workspace/names/VariableCreatorPanel.h"
#include "app/blocks/workspace/picking/ObjectPickerMode.h"
#include "app/blocks/world/PutBack.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

namespace {

UnifiedPageDocument Sample() {
  Node* globe = ObjectSelectorRegistry::GetObject("Globe");
  std::string target = globe ? globe->Get<RuntimeMadeObject>()->objectApiID : "Globe";
  UnifiedPageDocument page;
  page.PageId = "sample";
  page.PageName = "Globe and planets";
  page.Variables = {{"stars", "int", "2"}};
  UnifiedBlock half = Block("operators_divide", {{"left", Block("reporter_player_count")}, {"right", 2}});
  UnifiedBlock more = Block("operators_greater_than", {{"left", VariableBlock("stars")}, {"right", half}});
  UnifiedBlock show = Block("players_show_message", {{"message", "Find the blue planet!"}});
  show.Comment = "Only the one who clicked sees this.";
  UnifiedBlock turn = Block(
      "motion_rotate_by",
      {{"ry", Block("operators_random_between", {{"left", 90}, {"right", 180}})}, {"dur", 1.5}, {"target", target}});
  UnifiedBlock choice = Block("control_if_else", {{"condition", more}},
                              {{Block("appearance_set_colour", {{"target", target}, {"colour", "Yellow"}})},
                               {Block("control_wait_seconds", {{"seconds", 0.5}})}});
  page.Roots = {Script("trigger_selection_on_mouse", {{"target", target}, {"action", "Click"}},
                       {show, Block("control_repeat", {{"count", 3}}, {{turn, choice}}),
                        Block("sound_play_effect", {{"sound", "Success"}})})};
  page.Roots[0].X = 86;
  page.Roots[0].Y = -72;
  return page;
}

// In a room, with the sample open.
struct Writer {
  Visitor mila;
  bool there = false;
  explicit Writer(Vector2 screen, bool phone = false) {
    Picture::SetSize(screen);
    if (!mila.EnterStudio()) return;
    mila.Appear();
    there = mila.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); });
    PageManager::Instance->Take(Sample());
    CommandsManager::Toggle();
    Show("sample");
    PutBack::Stop(*PageManager::Instance->CurrentPage);  // it may have begun with the space
    QueltToasts::DismissAll();
  }
  ~Writer() {
    if (CommandsManager::EditorShown()) CommandsManager::Toggle();
    mila.GoHome();
  }
  void Show(std::string_view page) {
    PageManager::Instance->SwitchToPage(*PageManager::Instance->GetPage(page));
    mila.Run(0.5);
  }
  void Save(const std::string& name) {
    mila.Run(0.5);
    Picture::Shoot("blocks" + name + ".png");
  }
  static Vector2 On(Node& node, Vector2 from) {
    Vector3 at = node.world().Point({from.x, from.y, 0});
    return {at.x, at.y};
  }
};

}  // namespace

// The editor over a room: a script, what is dragged, lists, a page that runs.
PICTURE("blocks") {
  Writer writer({1920, 1080});
  if (!writer.there) return;
  Stage& stage = writer.mila.stage;
  writer.Save("");
  Picture::Press(writer.mila, "Category (Variables)");
  Vector2 from = writer.On(Picture::InSight(writer.mila.stage, "variables_change_variable"), {10, -16});
  const Ref<BlockStack>& script = Workspace::Instance->stacks()[0];
  Vector2 to = writer.On(script->node(), {40, -script->box().height() - 30});
  stage.MoveMouse(from);
  stage.HoldMouse(true);
  for (int i = 1; i <= 5; ++i) stage.MoveMouse(Lerp(from, to, static_cast<float>(i) / 5));
  writer.Save("-drag");
  stage.HoldMouse(false);
  Workspace::Instance->stacks()[0]->blocks.front()->Input("target")->field->Press();
  writer.Save("-list");
  CobbleDropdownPopup::Close();
  writer.Show("globe");
  writer.Save("-running");
}

PICTURE("blocks-small") {
  Writer writer({1280, 720});
  QueltLoc::SetLanguage("fr");
  writer.mila.Run(0.2);
  writer.mila.stage.Click("Category (Control)");
  writer.Save("-small");
  QueltLoc::SetLanguage("en");
}

// What is seldom, and must look right all the same.
PICTURE("blocks-odd") {
  Writer writer({1600, 1000});
  if (!writer.there) return;
  auto say = [](const char* words) { return Block("players_show_message", {{"message", words}}); };
  UnifiedBlock deep = Block("operators_sum", {{"left", 1}, {"right", 2}});
  for (int i = 0; i < 4; ++i) deep = Block("operators_sum", {{"left", deep}, {"right", i}});
  UnifiedBlock noted = say("short");
  noted.Comment =
      "A comment that goes on for so long that it is higher than the block beside which it stands, and has to "
      "move to the right of what is wider.";
  noted.Locked = true;
  UnifiedPageDocument page;
  page.PageId = page.PageName = "odd";
  page.Roots = {
      Script("events_when_condition", {},
             {say("A text that somebody has typed without ever thinking of an end, because there is always one more "
                  "thing"),
              say("مرحبا بكم في الاستوديو"), say(""), noted, Block("control_wait_seconds", {{"seconds", deep}}),
              Block("control_if", {{"condition", Block("operators_not")}}, {{Block("control_forever")}}),
              Block("motion_move_to", {{"x", 1000000}, {"y", -0.125}, {"target", "gone"}})}),
      Block("reporter_player_count"), Block("operators_and")};
  for (size_t i = 0; i < 3; ++i) {
    page.Roots[i].X = i ? 900 : 0;
    page.Roots[i].Y = i ? -600 - 80.0f * static_cast<float>(i) : 0;
  }
  PageManager::Instance->Take(page);
  writer.Show("odd");
  Workspace::Instance->Select(Workspace::Instance->stacks()[0]->blocks[6].Get());
  writer.Save("-odd");
  UnifiedPageDocument large = page;
  large.PageId = large.PageName = "large";
  large.Roots.resize(1);
  for (int i = 0; i < 200; ++i)
    large.Roots[0].Body[0].Statements.push_back(Block("control_wait_seconds", {{"seconds", i}}));
  PageManager::Instance->Take(large);
  writer.Show("large");
  const Vector2 corner = writer.On(Workspace::Instance->stacks()[0]->node(), {0, -20});  // it stays where it is
  Workspace::Instance->board().ZoomTo(0.25f, corner);
  writer.Save("-far");
  Workspace::Instance->board().ZoomTo(2, corner);
  writer.Save("-near");
}

PICTURE("blocks-phone") {
  Writer writer({1200, 540}, true);
  writer.mila.stage.Click("Category (Control)");
  writer.Save("-phone");
}

namespace {

// What opens around the blocks: dialogs for names, the map, and the space while one points at a thing.
void DrawTools(Vector2 screen, bool phone, const std::string& name) {
  Writer writer(screen, phone);
  if (!writer.there) return;
  Stage& stage = writer.mila.stage;
  SceneVariablesManager::Instance().AddVariable("open", VariableType::Bool, "True");
  QueltLoc::SetLanguage(phone ? "fr" : "en");
  writer.mila.Run(0.2);
  stage.Click("WorkspaceMinimap/ToggleButton/Map");
  Picture::Press(writer.mila, "Category (Variables)");
  writer.Save(name);
  VariableCreatorPanel::OpenForPage();
  writer.Save(name + "-variable");
  MessageCreatorPanel::Open();
  writer.Save(name + "-message");
  NameDialog::Close();
  const BlockStack& script = *Workspace::Instance->stacks()[0];
  for (const BlockView::Item& item : script.blocks[0]->items()) {
    Rect area = script.blocks[0]->AreaOf(item);
    if (item.kind == BlockView::Item::Beside) stage.ClickAt(writer.On(script.node(), area.center()));
  }
  writer.Save(name + "-pick");
  if (ObjectPickerMode::Instance) ObjectPickerMode::Instance->Cancel();
  QueltLoc::SetLanguage("en");
}

}  // namespace

PICTURE("blocks-tools") { DrawTools({1920, 1080}, false, "-tools"); }
PICTURE("blocks-tools-phone") { DrawTools({1200, 540}, true, "-tools-phone"); }
