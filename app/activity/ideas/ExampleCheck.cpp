/*
 * Registers two checks that list the quizzes, dialogues and scene elements still holding example
 * words. Both run the same search, FindWords, and differ only in the predicate given as its
 * template argument. No single tree satisfies both predicates, since IsAsItCame rules out what
 * IsNewInOneLanguage accepts.
 */
#include "app/activity/ideas/ExampleCheck.h"

#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/players/PlayersSetup.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/activity/stage/PresentBlock.h"
#include "app/making/documents/DocumentsHere.h"
#include "app/making/guidance/ExampleWords.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

namespace {

// Most points only say where something is. Learners never read their names.
bool IsUnseen(const RuntimeMadeObject& element) {
  const auto* point = element.node().Get<QueltPoint>();
  return point && !point->block().shown && !point->block().teleport;
}

// Whoever reads another language gets another text than the rest.
bool IsNewInOneLanguage(const Json& tree) { return !ExampleWords::LeftBehind(tree).empty(); }
bool IsAsItCame(const Json& tree) { return ExampleWords::In(tree) && !IsNewInOneLanguage(tree); }

// Settings of the whole space lie far below it, where nobody finds anything. The tool of their name changes them.
std::string_view ToolFor(const RuntimeMadeObject& element) {
  // Compares identity, not type: only the very element that holds the scene's record gives a tool.
  // An empty result tells FindWords to point at the element itself.
  for (const std::string_view kind : {PlayersSetup::Block, PresentBlock::Block}) {
    if (QueltRecords::OfScene(kind) == &element) return kind;
  }
  return {};
}

// With the predicate as a template argument, each variant is a plain function without captures,
// whose address Register can hand over.
template <bool (*Fits)(const Json& tree)>
std::vector<QueltSceneCheck::Unfinished> FindWords() {
  const auto isExample = [](const auto& document) { return Fits(Record::ToTree(document)); };
  auto found = DocumentsHere<QuizzesSection>(QuizLibrary::Mine(), isExample);
  std::ranges::move(DocumentsHere<DialoguesSection>(DialogueLibrary::Mine(), isExample), std::back_inserter(found));
  for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    const auto* text = dynamic_cast<const TPTexte*>(element->objectData.get());
    if (element->MadeByPlay() || element->beingDeleted || IsUnseen(*element)) continue;
    // Either the text or the props is enough to be listed. The text is null for elements of other
    // types, so it is tested before use.
    if (!(text && Fits(text->Text.value_or(""))) && !Fits(ReadJson(element->CurrentProps()).OrDefault())) continue;
    QueltSceneCheck::Unfinished& one = found.emplace_back();
    one.name = text ? text->Text.value_or("") : element->myName;
    // An entry gets either an element or an action that opens a tool, not both.
    if (const std::string_view tool = ToolFor(*element); tool.empty())
      one.element = element;
    else
      one.show = Action<>([tool] { QueltEditRail::OpenTool(tool); });
  }
  return found;
}

}  // namespace

void ExampleCheck::Register() {
  QueltSceneCheck::Add({"edit", "check.exampleHalf", &FindWords<&IsNewInOneLanguage>});
  QueltSceneCheck::Add({"edit", "check.example", &FindWords<&IsAsItCame>, false});
}

}  // namespace Quelt::Creator
