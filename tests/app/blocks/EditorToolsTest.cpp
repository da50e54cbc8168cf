// What stands around the blocks: variables and messages, values by their type, things that one points at.
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/PhotonCobblenewSync.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/names/FlowNames.h"
#include "app/blocks/workspace/names/VariableCreatorPanel.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/EditedScript.h"
#include "tests/support/app/PlainWorld.h"
#include "tests/support/app/ScriptsTest.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/app/WantedThing.h"

namespace {

// The typed name is trimmed first, so "  Mon Niveau-2 " loses its outer spaces. What remains is
// folded to ASCII, and a run of other characters becomes one underscore: "a - b" gives "a_b". An
// underscore made at the end stays, as in "Prix_". A name without any usable character gives an
// empty key, not "_", so callers must expect one.
TEST(FlowNames, BecomeKeys) {
  for (const auto& [typed, key] :
       std::initializer_list<std::pair<const char*, const char*>>{{"  Mon Niveau-2 ", "Mon_Niveau_2"},
                                                                  {"Élève", "Eleve"},
                                                                  {"Cœurs", "Coeurs"},
                                                                  {"Prix (€)", "Prix_"},
                                                                  {"a - b", "a_b"},
                                                                  {"分数", ""}})
    EXPECT_EQ(FlowNames::ToKey(typed), key);
  // Keys are cut at 64 characters: 70 go in, 64 come out.
  EXPECT_EQ(FlowNames::ToKey(std::string(70, 'a')).size(), 64u);
}

// Two authors: what one makes the other has, and it is saved.
TEST_F(ScriptsTest, VariablesAndMessagesAreThoseOfAllAuthors) {
  EnterScripts();
  Guest& jonas = Meet("jonas");
  // Jonas's client must be in the room before it can raise events there, so both conditions are
  // awaited.
  ASSERT_TRUE(Until([&] { return People() == 2 && jonas.client->room(); }));
  for (const char* author : {"tester", "jonas"}) PlainWorld::LetWrite(backend.service, TheScene, author);
  PageData& page = *PageManager::Instance->CurrentPage;
  // This reserved id stands where a page id would, and sends an edit to the scene's variables
  // instead of those of a page.
  const std::string scene(SceneVariablesManager::ReservedPageId);
  auto says = [&](const VariableCrudPayload& edit) {
    jonas.client->Raise(EditEvents::EvVariableCrud, Record::Write(edit));
  };
  says({.PageId = page.Id, .Op = "create", .Key = "score", .VarType = "Float", .DefaultValue = "2.5"});
  says({.PageId = scene, .Op = "create", .Key = "open", .VarType = "Bool", .DefaultValue = "True"});
  // Only the second edit is awaited. The check on "score" below relies on edits arriving in the
  // order they were sent.
  ASSERT_TRUE(Until([] { return SceneVariablesManager::Instance().GetVariableByKey("open"); }));
  EXPECT_TRUE(SceneVariablesManager::Instance().GetVariableByKey("open")->Bool());
  ASSERT_TRUE(page.VariablesManager->GetVariableByKey("score"));
  EXPECT_EQ(page.VariablesManager->GetVariableByKey("score")->Float(), 2.5f);

  jonas.heard.clear();
  // Removing the variable here and telling the others are two separate steps; the broadcast
  // carries only the key.
  page.VariablesManager->RemoveVariable("score");
  WorkspaceEditSync::Instance->BroadcastVariableCrud({.PageId = page.Id, .Op = "delete", .Key = "score"});
  // The event code and the null check come first, so that only the text of a variable edit is
  // parsed; the parsed result is dereferenced at once.
  ASSERT_TRUE(Until([&] {
    return std::ranges::any_of(jonas.heard, [](const RoomEvent& event) {
      const std::string* text = event.content.As<std::string>();
      return event.code == EditEvents::EvVariableCrud && text &&
             Record::Read<VariableCrudPayload>(*text)->Op == "delete";
    });
  }));
  PageManager::Instance->ExecutePageWithoutBroadcast(page);
  EXPECT_FALSE(page.VariablesManager->GetVariableByKey("score")) << "a run doesn't bring it back";
}

// Spaces aren't edited on phones, but scripts are.
TEST(EditorToolsInARoom, OnAPhoneAThingIsTapped) {
  Visitor mila;
  Stage& stage = mila.stage;
  Screen::Set({1200, 540});
  AsPhone(stage);
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(EditScript(mila, "On a phone", {Block("motion_rotate_by", {{"target", "gone"}})}));
  // There is no start block in this script, so the block itself is at index 0. Its target "gone"
  // names no object, which lets the last check tell a real pick from the initial value.
  BlockSlot& target = *Workspace::Instance->stacks()[0]->blocks[0]->Input("target");
  target.field->PressBeside();
  mila.Run(0.2);
  ASSERT_TRUE(ObjectPickerMode::IsPicking());
  // With a mouse, pointing switches space editing on; here it must stay off while picking runs.
  EXPECT_FALSE(QueltEditPresenter::IsEditing());
  std::optional<Vector2> place = AnyWantedThing();
  ASSERT_TRUE(place);
  stage.Tap(*place);
  mila.Run(0.2);
  EXPECT_FALSE(ObjectPickerMode::IsPicking());
  EXPECT_TRUE(ObjectSelectorRegistry::GetObject(target.value));
  mila.GoHome();
}

TEST(EditorToolsInARoom, VariablesAreMadeAndThingsPointedAtWithTheMouse) {
  Visitor mila;
  Stage& stage = mila.stage;
  Screen::Set({1920, 1080});
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(EditScript(mila, "Tools",
                         {AtStart({Block("variables_set_variable", {{"variable", "ready"}, {"value", "0"}}),
                                   Block("motion_rotate_by", {{"target", "gone"}})})}));
  BlockStack& script = *Workspace::Instance->stacks()[0];
  // Areas are in the script's own coordinates, and the node's world transform turns their centre
  // into a place to click. It is worked out at each call, so it follows a script that has moved or
  // changed size.
  auto middle = [&](const Rect& area) {
    Vector3 at = script.node().world().Point({area.center().x, area.center().y, 0});
    return Vector2{at.x, at.y};
  };
  // Index 0 is the start block that AtStart puts in front, which also makes the count of 3
  // expected below.
  BlockView &set = *script.blocks[1], &turn = *script.blocks[2];
  EXPECT_NE(set.Input("variable")->field->Shown().find("missing"), std::string::npos);

  stage.Click("Category (Variables)");
  mila.Run(0.2);
  stage.Click("Action (flow.newVariable)");
  mila.Run(0.3);
  // An empty name must leave the panel open, since the following steps type into it.
  stage.Click("Create");  // nothing is typed yet
  ASSERT_TRUE(stage.Has("VariableCreatorPanel"));
  stage.Type("ready");
  stage.Click("VariableCreatorPanel/Card/Body/Kind/Dropdown");
  stage.Click("Item 1: True or false");
  mila.Run(0.2);
  // With a block selected, Delete would remove it if the key reached the workspace, and the count
  // would fall to 2.
  Workspace::Instance->Select(&set);
  stage.Press(Key::Delete);
  EXPECT_EQ(Workspace::Instance->Count(), 3u) << "keys belong to the dialog";
  stage.Click("Create");
  mila.Run(0.2);
  Variable* ready = VariablesManager::Instance().GetVariableByKey("ready");
  ASSERT_TRUE(ready);
  EXPECT_EQ(ready->Type, VariableType::Bool);
  // The block already held the key "ready", so it finds the new variable without being edited
  // itself.
  EXPECT_EQ(set.Input("variable")->field->Shown(), "ready");

  stage.Click("Category (Variables)");
  stage.Click("Category (Events)");
  mila.Run(0.2);
  stage.Click("Action (flow.newMessage)");
  mila.Run(0.3);
  stage.Type("begin");
  stage.Press(Key::Enter);
  mila.Run(0.2);
  EXPECT_TRUE(MessagesManager::Instance().GetByName("begin"));
  EXPECT_FALSE(stage.Has("MessageCreatorPanel"));

  // Its value is chosen now, no longer typed.
  stage.ClickAt(middle(set.Input("value")->area));
  // The variable is a Bool now, so the field offers a list: Down and Enter replace the "0" with
  // "true".
  mila.Run(0.2);
  stage.Press(Key::Down);
  stage.Press(Key::Enter);
  EXPECT_EQ(set.Input("value")->value, "true");

  // The editor steps aside, a thing of the space is clicked, and the block has it.
  for (const BlockView::Item& item : turn.items()) {
    if (item.kind == BlockView::Item::Beside) stage.ClickAt(middle(turn.AreaOf(item)));
  }
  ASSERT_TRUE(ObjectPickerMode::IsPicking());
  EXPECT_TRUE(QueltEditPresenter::IsEditing());
  std::optional<Vector2> place = AnyWantedThing();
  ASSERT_TRUE(place) << "something can be seen";
  stage.ClickAt(*place);
  mila.Run(0.2);
  EXPECT_FALSE(ObjectPickerMode::IsPicking());
  EXPECT_FALSE(QueltEditPresenter::IsEditing()) << "as it was before";
  EXPECT_TRUE(ObjectSelectorRegistry::GetObject(turn.Input("target")->value));
  EXPECT_TRUE(Workspace::Instance->node().shown());
  // A new block made from the same definition starts with the target picked last.
  EXPECT_EQ(Make<BlockView>(*turn.definition)->Input("target")->value, turn.Input("target")->value)
      << "there is often more to do with it";
  // The whole pick is one undo step.
  UndoRedoManager::Instance().Undo();
  EXPECT_EQ(turn.Input("target")->value, "gone");

  // What lies on the page is copied, pasted where one clicks, and all of it deleted and brought back.
  Workspace& workspace = *Workspace::Instance;
  // The id is kept because deleting everything and undoing it may leave `turn` referring to a
  // block that no longer exists. Later steps look the block up again.
  const std::string turned = turn.Guid;
  stage.ClickAt(middle(turn.AreaOf(turn.items().front())));
  stage.Press(Key::LeftControl, Key::C);
  const Vector2 free{1300, 300};
  stage.ClickAt(free, Mouse::RightButton);
  mila.Run(0.2);
  stage.Click("flow.menu.paste");
  ASSERT_EQ(workspace.stacks().size(), 2u);
  const BlockView& pasted = *workspace.stacks()[1]->blocks.front();
  // The click is in screen coordinates and the block's place in those of the board, so PlaceAt
  // converts before the distance is compared.
  EXPECT_LT((workspace.PlaceOf(pasted) - *workspace.board().PlaceAt(free)).Length(), 2);
  EXPECT_EQ(pasted.definition, turn.definition);
  // The offset keeps this click off the block just pasted at `free`.
  stage.ClickAt(free + Vector2{0, 100}, Mouse::RightButton);
  mila.Run(0.2);
  stage.Click("flow.menu.deleteAll");
  EXPECT_EQ(workspace.Count(), 0u);
  UndoRedoManager::Instance().Undo();
  // The three blocks of the script and the pasted one return with a single undo.
  EXPECT_EQ(workspace.Count(), 4u);
  // A variable that was deleted comes back, and a script takes its own along to another page.
  const Ref<Variable> deleted(VariablesManager::Instance().GetVariableByKey("ready"));
  // The question stays open until it is answered, so it is started without waiting and the popup
  // gets time to appear before the click.
  VariableCreatorPanel::AskToDelete(deleted).Forget();
  mila.Run(0.5);
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  mila.Run(0.2);
  // It looks the variable up anew each time, because deleting, undoing and switching pages change
  // what the current page holds.
  const auto kept = [] { return VariablesManager::Instance().GetVariableByKey("ready"); };
  EXPECT_FALSE(kept());
  UndoRedoManager::Instance().Undo();
  ASSERT_TRUE(kept());
  EXPECT_EQ(kept()->Type, VariableType::Bool);
  // It can begin with something else.
  VariableCreatorPanel::AskFirstValue(*kept());
  // For a Bool the first value simply flips, here from false to true, with no dialog to answer.
  // The page in the repository must hold the new default as well.
  EXPECT_TRUE(kept()->Bool());
  EXPECT_EQ(ProjectRepository::Instance().TryGetPage("Tools")->Variables.back().Default, "True");
  UndoRedoManager::Instance().Undo();
  EXPECT_FALSE(kept()->Bool());
  // Selecting the first block copies the blocks under it too; the one that uses "ready" is further
  // down.
  workspace.Select(workspace.Find(turned)->stack->blocks.front().Get());
  CommandsManager::Instance->Copy();
  PageManager::Instance->SwitchToPage(PageManager::Instance->CreatePage("Other"));
  mila.Run(0.2);
  // Variables belong to their page, so the new one lacks "ready" until the paste brings it, type
  // included.
  EXPECT_FALSE(kept());
  CommandsManager::Instance->Paste();
  EXPECT_TRUE(kept() && kept()->Type == VariableType::Bool);
  // The block looked up next lies on this page, so the workspace must show it again.
  PageManager::Instance->SwitchToPage(*PageManager::Instance->GetPage("Tools"));
  mila.Run(0.2);

  // Who leaves while pointing leaves nothing behind.
  workspace.Find(turned)->Input("target")->field->PressBeside();
  EXPECT_TRUE(ObjectPickerMode::IsPicking());
  EXPECT_TRUE(mila.GoHome());
  EXPECT_FALSE(ObjectPickerMode::IsPicking());
}

// Whatever a block asks for can be typed, chosen or dropped into it.
TEST(BlockInputs, AreAllThere) {
  Stage stage(StartQuelt);
  // Without this, an empty catalog would let the loop pass with nothing checked.
  ASSERT_GT(BlockCatalog::Definitions().size(), 100u);
  for (const Own<BlockDefinition>& definition : BlockCatalog::Definitions()) {
    Own<BlockView> block = Make<BlockView>(*definition);
    for (const ParameterDefinition& asked : definition->parameters) {
      // A body holds other blocks and has no input slot to look for.
      if (asked.type == ParameterType::ExecutableBody) continue;
      const BlockSlot* input = block->Input(asked.paramName);
      ASSERT_TRUE(input) << definition->blockId << " " << asked.paramName;
      // A Bool slot exists but has no field: it is filled by dropping a block in.
      EXPECT_EQ(bool(input->field), asked.type != ParameterType::Bool) << definition->blockId << " " << asked.paramName;
      // A provider is demanded only where the block's command is registered; other blocks with
      // such a dropdown pass without one.
      if (asked.type == ParameterType::DynamicDropdown && BlockCommandRegistry::IsRegistered(definition->CommandKind()))
        EXPECT_TRUE(DynamicDropdownRegistry::Get(asked.dynamicProviderKey))
            << definition->blockId << " " << asked.dynamicProviderKey;
    }
  }
}

}  // namespace
