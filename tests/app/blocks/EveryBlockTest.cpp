// Every block that comes with the program, as an author meets it: what is chosen on it is stored, shown and run.
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BlockText.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/Visitor.h"

namespace {

TEST(EveryBlock, RunsAndHasAFieldForEachOfItsInputs) {
  Stage stage(StartQuelt);
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    EXPECT_TRUE(BlockCommandRegistry::Runs(*block)) << block->blockId;
    const auto view = Make<BlockView>(*block);
    for (const ParameterDefinition& asked : block->parameters) {
      if (asked.type != ParameterType::ExecutableBody)
        EXPECT_TRUE(view->Input(asked.paramName)) << block->blockId << " has nowhere to say " << asked.paramName;
    }
  }
  for (const auto& [list, options] : BlockCatalog::Dropdowns()) {
    for (const BlockCatalog::Option& option : options) EXPECT_EQ(option.Label, option.Value) << list;
  }
}

// "When [condition]" runs once for each person if a block takes one. So such a block says "I" or "my", or tells who
// shares its value: else what is true for all starts a script once for everybody who is here or comes.
TEST(EveryBlock, ThatTakesAPersonTellsOfThem) {
  Stage stage(StartQuelt);
  const std::set<std::string, std::less<>> alsoOfAPerson{"reporter_control_uses",      "reporter_dialogue_points",
                                                         "reporter_dialogue_finished", "reporter_quiz_score",
                                                         "reporter_quiz_passed",       "reporter_quiz_right"};
  int personal = 0;
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    const std::string& id = block->CommandKind();
    if (!ValueReporters::Find(id).IsPersonal() && !BoolReporters::Find(id).IsPersonal()) continue;
    ++personal;
    bool tells = alsoOfAPerson.contains(id);
    for (const std::string& word : Text::Split(BlockText::Template(block.Get()), " "))
      tells = tells || word == "I" || word == "me" || word == "my" || word == "me,";
    const SocketValue asked(Block(block->blockId, {{"target", "gone"}}));
    EXPECT_TRUE(tells || SharedValues::HolderOf(&asked)() != HeldBy::Person)
        << block->blockId << " takes a person: does it need one?";
  }
  EXPECT_GT(personal, 30);
}

// In a space with characters, dialogues, quizzes and tasks.
TEST(EveryBlock, KeepsShowsAndFindsWhatIsChosen) {
  Visitor mila;
  Screen::Set({1920, 1080});
  mila.Row(mila.FindScene("The eight planets")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  ASSERT_TRUE(mila.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); }));
  CommandsManager::Toggle();
  PageManager::Instance->SwitchToPage(PageManager::Instance->CreatePage("Try"));
  mila.Run(1);  // its characters and documents come
  ASSERT_TRUE(Workspace::MayEdit());
  Workspace& workspace = *Workspace::Instance;
  constexpr size_t Enough = 4;
  size_t chosen = 0;
  TestPage program;
  std::vector<std::string> unknown;
  Log::heard().Listen(program.context.Get(), [&unknown](Log::Level, std::string_view line) {
    const auto says = [&](const char* who) { return line.starts_with(who); };
    if (says("[PageExecutor]") || says("[Flow]") || says("[Cobble]") || says("A block")) unknown.emplace_back(line);
  });
  // What ends the test, or takes things away that others need.
  const auto staysOut = [](const std::string& id) {
    return id.starts_with("control_") || id.starts_with("pages_") || id == "score_end" || id == "action_delete_object";
  };
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    workspace.Do({{.kind = BlockEdit::Create, .script = Make<BlockView>(*block)->Write()}});
    ASSERT_EQ(workspace.stacks().size(), 1u) << block->blockId;
    BlockView& view = *workspace.stacks()[0]->blocks[0];
    // The space has no laboratory, say, and no quiz runs. Any thing can be chosen for a text, which says then that it
    // has none. A dialogue for a group can't begin for a role that nobody has.
    const bool lacksSomething = block->blockId == "action_set_text_value" || block->blockId == "dialogues_start" ||
                                block->blockId.starts_with("quiz_") ||
                                std::ranges::any_of(view.inputs, [](const BlockSlot& input) {
                                  const auto* field = dynamic_cast<const ChoiceField*>(input.field.Get());
                                  return field && field->Options().empty();
                                });
    for (BlockSlot& input : view.inputs) {
      const auto* field = dynamic_cast<const ChoiceField*>(input.field.Get());
      if (!field) continue;
      SCOPED_TRACE(block->blockId + " " + input.Socket());
      const std::vector<ChoiceField::Option> options = field->Options();
      for (size_t i = 0; i < options.size(); ++i) {
        if (i >= Enough && i + 1 < options.size()) continue;  // the last may be "none"
        workspace.SetValue(view, input, options[i].value);
        const UnifiedBlock stored = view.Write();
        const SocketValue* kept = stored.Find(input.Socket());
        EXPECT_EQ(kept ? BlockValues::ToText(kept->literal) : "", options[i].value);
        const std::vector<ChoiceField::Option> now = field->Options();  // the name of a document may have come
        const auto same = std::ranges::find(now, options[i].value, &ChoiceField::Option::value);
        ASSERT_NE(same, now.end());
        EXPECT_EQ(field->Shown(), same->words);
        const BlockView::Chain again = BlockView::Read(stored);
        ASSERT_EQ(again.size(), 1u);
        EXPECT_EQ(again[0]->Input(input.Socket())->value, options[i].value) << "opened again";
        if (block->output.empty())
          program.Load({block->connection & Connection::Top ? AtStart({stored}) : Script(stored, {})});
        EXPECT_TRUE(unknown.empty()) << unknown.front();
        if (block->connection & Connection::Top && !staysOut(block->blockId)) {
          program.context->Execute();
          mila.Run(0.05);
          program.context->Stop(false);
          if (Quelt::Creator::DialogueRun* talk = Quelt::Creator::QueltDialogues::Current()) talk->Stop();
          EXPECT_TRUE(unknown.empty() || lacksSomething) << unknown.front();
          unknown.clear();
        }
        ++chosen;
      }
    }
    workspace.Delete(view);
  }
  EXPECT_GT(chosen, 400u);
  CommandsManager::Toggle();
  mila.GoHome();
}

}  // namespace
