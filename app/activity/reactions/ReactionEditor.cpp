/*
 * A dialog that edits the reply and the score effects of one quiz answer. It keeps no copy of the
 * answer, only the edit context, the key of the list and the id of the word: Get reads the word
 * anew for each drawing, and each edit goes through Put, which writes the list back and reports
 * the change. Adding, moving or removing an effect draws the body again; typing doesn't, since
 * that would replace the field in use. One editor is held open per run, and Close lets go of it
 * and refreshes the context.
 */
#include "app/activity/reactions/ReactionEditor.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/CreatorLinks.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr int CanvasOrder = 29007;
constexpr size_t LongestReply = 240;
constexpr float FirstAmount = 10;
// Keeps the editor alive after Open has returned. Opening another one takes its place here.
PerRun<Own<ReactionEditor>> openEditor;
}  // namespace

void ReactionEditor::AddButton(Node& row, QuizEditContext& context, const std::string& key, const QuizWord& word) {
  const bool reacts = word.Reacts();
  // The key and the id are copied into the action, as both arguments may be gone by the time
  // somebody clicks.
  CreatorUI::IconButton(row, "Reaction", "bolt", reacts ? "quiz.reaction.has.tip" : "quiz.reaction.tip",
                        {&context, [&context, key, id = word.Id()] { Open(context, key, id); }}, ControlSize::Small)
      .SetSelected(reacts);
}

void ReactionEditor::Open(QuizEditContext& context, const std::string& key, const std::string& word) {
  const Own<ReactionEditor> editor = Make<ReactionEditor>();
  openEditor = editor;
  editor->context_ = Own<QuizEditContext>(&context);
  editor->key_ = key;
  editor->id_ = word;
  editor->modal_ = CreatorUI::MakeModal("QueltQuizReaction", "quiz.reaction.title", 560, 0, true, CanvasOrder);
  editor->modal_->Closing.Listen(editor.Get(), &ReactionEditor::Close);
  editor->Draw();
  editor->modal_->Show(true);
}

void ReactionEditor::Close() {
  // Clearing openEditor below may let go of the last other hold on this editor, and context_ is
  // still needed after that.
  const Own<ReactionEditor> keep(this);
  // Has to come before modal_ is dropped: the field hands over its text when it loses the
  // keyboard, and that goes through Put.
  CreatorUI::LetGoOfKeyboard(modal_->canvas->node());  // what is being typed counts
  modal_ = nullptr;
  openEditor = Own<ReactionEditor>();
  context_->Refresh();
}

// A copy, so changes to it are not kept; those go through Put. Empty once the answer has been
// deleted.
std::optional<QuizWord> ReactionEditor::Get() const {
  for (const QuizWord& word : QuestionTypes::Words(context_->Data(), key_)) {
    if (word.Id() == id_) return std::optional<QuizWord>(std::in_place, word);
  }
  return {};
}

// Reads the list afresh and finds the word by its id, so edits made elsewhere since the last
// drawing are kept. If the word is gone, nothing is written and no change is reported.
void ReactionEditor::Put(const std::function<void(QuizWord&)>& change) {
  QuizWords words = QuestionTypes::Words(context_->Data(), key_);
  const auto word = std::ranges::find_if(words, [&](const QuizWord& one) { return one.Id() == id_; });
  if (word == words.end()) return;
  change(*word);
  QuestionTypes::SetWords(context_->Data(), key_, words);
  context_->Changed();
}

void ReactionEditor::Draw() {
  if (!modal_) return;
  Node& body = modal_->body->node();
  CreatorUI::Clear(body);
  const std::optional<QuizWord> word = Get();
  if (!word) return;
  const std::string text = QuestionTypes::Say(word->text, context_->language);
  CreatorUI::Words(body, text.empty() ? QueltLoc::Get("quiz.question.empty") : text, TextRole::BodyStrong)
      .SetTags(false)
      .SetWrap(true);
  DrawReply(body, *word);
  DrawScores(body, *word);
}

void ReactionEditor::DrawReply(Node& body, const QuizWord& word) {
  CreatorUI::Overline(body, "quiz.reaction.reply");
  const auto write = [this](const std::string& typed) {
    // Trimmed first and cut after, so spaces at the ends don't use up the 240 letters. Only the
    // reply in the language being edited is set.
    const std::string reply = Text::Cut(Text::Trim(typed), LongestReply);
    Put([&](QuizWord& one) { one.reply.Set(context_->language, reply); });
  };
  CreatorUI::Field(body, "quiz.reaction.reply.placeholder", word.reply.In(context_->language), {this, write}, -1, false,
                   56)
      .limit = LongestReply;
  const bool speaks = !context_->item().speaker.value_or("").empty();
  CreatorUI::Hint(body, speaks ? "quiz.reaction.reply.hint" : "quiz.reaction.reply.noSpeaker");
}

void ReactionEditor::DrawScores(Node& body, const QuizWord& word) {
  CreatorUI::Overline(body, "quiz.reaction.scores");
  for (const auto& [score, amount] : word.effects) DrawEffect(body, score, amount);
  const auto& scores = QueltScore::Setup().scores;
  // The first score that this answer doesn't change yet. Its id goes into the action, and the Draw
  // after adding looks for the next one; when none is left, the button can't be pressed, so the
  // empty id is never used.
  const auto free =
      std::ranges::find_if(scores, [&](const ScoreDef& score) { return word.effects.count(score.id) == 0; });
  const auto add = [this, id = free == scores.end() ? std::string() : free->id] {
    Put([&](QuizWord& one) { one.effects[id] = FirstAmount; });
    Draw();
  };
  CreatorUI::Button(body, "quiz.reaction.addScore", ButtonVariant::Secondary, "add", {this, add})
      .SetInteractable(free != scores.end());
  if (scores.size() > 1)
    CreatorUI::Hint(body, "quiz.reaction.scores.hint");
  else
    CreatorLinks::ToTool(body, "quiz.reaction.scores.none", "scoring");
}

void ReactionEditor::DrawEffect(Node& body, const std::string& score, float amount) {
  Box& row = CreatorUI::Row(body, "Effect_" + score, 8, 38);
  // Both lists run in step: the index chosen in the dropdown is also the index of the id. That is
  // why an unknown score is put at the front of both.
  std::vector<std::string> names, ids;
  for (const ScoreDef& one : QueltScore::Setup().scores) {
    names.push_back(one.Name());
    ids.push_back(one.id);
  }
  auto found = std::ranges::find(ids, score);
  if (found == ids.end()) {  // it was deleted since
    names.insert(names.begin(), QueltLoc::Get("flow.score.unknown"));
    ids.insert(ids.begin(), score);
    found = ids.begin();
  }
  const auto move = [this, ids, score](int index) {
    const std::string& to = ids[static_cast<size_t>(index)];
    if (to == score) return;
    Put([&](QuizWord& word) {
      // Read before erasing, then added to what the other score already has: −20 moved onto a
      // score with +5 leaves one effect of −15.
      const float moved = word.effects[score];
      word.effects.erase(score);
      word.effects[to] += moved;
    });
    Draw();
  };
  Factory::FillWidth(CreatorUI::Dropdown(row, names, static_cast<int>(found - ids.begin()), {this, move}).node());
  const auto write = [this, score](const std::string& typed) {
    float number = 0;
    // The field shows gains with a plus, so that is taken out before parsing. Text that is no
    // number leaves the old amount as it was.
    if (!UI::QueltNumbers::TryParse(Text::Replace(typed, "+", ""), number)) return;
    Put([&](QuizWord& word) { word.effects[score] = number; });
  };
  CreatorUI::Field(row, "quiz.reaction.amount", UI::QueltNumbers::Say(amount, "+0.##;-0.##;0"), {this, write}, 110);
  const auto remove = [this, score] {
    Put([&](QuizWord& word) { word.effects.erase(score); });
    Draw();
  };
  CreatorUI::IconButton(row, "Remove", "delete", "quiz.reaction.remove.tip", {this, remove}, ControlSize::Small);
}

}  // namespace Quelt::Creator
