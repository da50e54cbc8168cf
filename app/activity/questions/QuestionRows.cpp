/*
 * Builds the rows in which an author writes the answers of a question. Changes to answers made
 * here go through Edit, which reads the whole list from the question's data, alters that copy and
 * stores it. Handlers therefore keep an answer's id and never a pointer to it. Adding, removing,
 * moving or marking an answer asks for a new build, while typing does not, so the field in use
 * stays. WordRows builds the list, and AnswerRows sets it up for choices.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/RowTools.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/lists/QueltReorder.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/panels/TranslationHint.h"
#include "base/Text.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Waits.h"

// The answers in the editor of a question.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltReorder;

namespace {

constexpr size_t TextLength = 200;

// The order counts: the list is stored before the type completes the item, and the rebuild is
// asked for last, when the data is final. An item of an unknown type is still stored, just not
// completed.
template <class F>
void Edit(QuizEditContext& context, const std::string& key, bool rebuild, F change) {
  QuizWords words = QuestionTypes::Words(context.Data(), key);
  change(words);
  QuestionTypes::SetWords(context.Data(), key, words);
  if (const IQuestionType* type = QuestionTypes::Get(context.item().type)) type->Complete(context.item());
  context.Changed();
  if (rebuild) context.Refresh();
}

// If no answer has the id any more, `change` is not called, so a late commit from a removed row
// can't alter another answer. The list is still stored and reported as changed.
template <class F>
void EditOne(QuizEditContext& context, const std::string& key, const std::string& id, bool rebuild, F change) {
  Edit(context, key, rebuild, [&](QuizWords& words) {
    auto found = std::ranges::find_if(words, [&](const QuizWord& word) { return word.Id() == id; });
    if (found != words.end()) change(*found);
  });
}

// Names one field across a rebuild: AddWord leaves this text in the context, and WordRows compares
// it with each new row.
std::string FocusOf(const std::string& key, const std::string& id) { return key + "/" + id; }

void AddWord(QuizEditContext& context, const std::string& key, size_t most) {
  Edit(context, key, true, [&](QuizWords& words) {
    // Counts the list as it is now, since the button that led here was set up by the count of the
    // last build.
    if (words.size() >= most) return;
    std::string id = QuestionTypes::NewWordId(words, context.Data());
    // Must come before the next line, which moves the id away.
    context.focus = FocusOf(key, id);
    words.push_back(QuestionTypes::Word(std::move(id), context.language, ""));
  });
}

// What the handlers of a row need to find their answer again. A Row lives only while its row is
// being built, so handlers copy the key and the id from it, and keep a reference to the context
// alone.
struct Row {
  QuizEditContext& context;
  const std::string key, id;
};

// `text` says which member of the answer the field writes, so the same code serves the answer and
// its feedback. A `limit` of 0 leaves the length free.
TextField& AddText(Node& parent, const Row& row, const std::string& placeholder, const std::string& value,
                   LocText QuizWord::* text, size_t limit, float height) {
  auto commit = [&context = row.context, key = row.key, id = row.id, text, limit](const std::string& typed) {
    std::string words = Text::Trim(typed);
    if (limit) words = Text::Cut(words, limit);
    // No rebuild here: the field shows the text already, and a new build would take away the field
    // that the author moves on to.
    EditOne(context, key, id, false, [&](QuizWord& word) { (word.*text).Set(context.language, words); });
    context.Renamed();
  };
  TextField& field = CreatorUI::Field(parent, placeholder, value, {&row.context, std::move(commit)}, -1, false, height);
  CreatorUI::FieldBoxOf(field).Get<UI::QueltField>()->ShowEdgeOnlyInUse();
  return field;
}

// What learners read about an answer begins where the answer does, behind its letter and its signs.
void StartBelow(TextField& field, TextField& above) {
  const Node& over = CreatorUI::FieldBoxOf(above);
  const float gap = over.parent()->Get<RowLayout>()->spacing();
  float start = 0;
  // Adds up the width of everything visible before the field, with one gap for each: a letter of
  // 22 and a tick of 30 with gaps of 8 give 30 + 38 = 68. Hidden nodes take no room and are left
  // out. The row must be complete up to the field by then.
  for (const Node* before : over.parent()->children()) {
    if (before == &over) break;
    if (before->active()) start += Layout::Preferred(*before->Get<Box>(), 0) + gap;
  }
  CreatorUI::FieldBoxOf(field).Get<ColumnLayout>()->SetPadding({start, 0, 0, 0});
}

void AddPicture(Node& parent, const Row& row, const std::string& picture) {
  auto write = [&context = row.context, key = row.key, id = row.id](const std::string& link) {
    // An empty link removes the picture altogether, because WordRows asks whether there is one and
    // not whether its text is empty.
    EditOne(context, key, id, true,
            [&](QuizWord& word) { word.picture = link.empty() ? std::nullopt : std::optional(link); });
  };
  auto pick = [&context = row.context, write] {
    CreatorMediaPicker::Pick("IMG", {&context, [write](const std::string& link, const std::string&) { write(link); }});
  };
  const bool has = !picture.empty();
  if (has) {
    Image& frame = Factory::Panel(parent, "Thumbnail", ColorRole::Surface, 6);
    Factory::Size(frame, 52, 34, 0, 0);
    CreatorPicture::Show(frame, picture, {.longest = 160});
  }
  CreatorUI::IconButton(parent, "Picture", has ? "image" : "add_photo_alternate", "quiz.word.picture.tip",
                        {&row.context, std::move(pick)}, ControlSize::Small);
  if (has) {
    CreatorUI::IconButton(parent, "RemovePicture", "close", "quiz.edit.removePicture.tip",
                          {&row.context, [write] { write(""); }}, ControlSize::Small);
  }
}

// The field is there once somebody presses the button.
void OpenWith(Node& button, TextField& field) {
  CreatorUI::FieldBoxOf(field).SetActive(false);
  button.Get<QueltButton>()->clicked.Listen(Action<>(&field, [&field, button = Ref<Node>(button)] {
    // The box has to be active before typing can start in its field, so this comes first and
    // StartTyping last.
    CreatorUI::FieldBoxOf(field).SetActive(true);
    if (button) button->SetActive(false);
    field.StartTyping();
  }));
}

// The last row goes if nothing was written into it: learners would see an empty answer. It stays while somebody uses
// one of its buttons.
Task<> DropIfEmpty(Own<QuizEditContext> context, Ref<Node> row, std::string key, std::string id, size_t least) {
  // The row can disappear during the wait, so the reference is tested each time.
  const auto isUsed = [&row](const Node* used) { return row && used && used->IsBelow(*row); };
  // Waits frame by frame until nothing is held. A press on a control of this row ends the task and
  // keeps the answer; a press elsewhere only delays the check.
  for (bool held = true; held;) {
    co_await NextFrame();
    held = false;
    for (const Control* control : Control::All()) {
      if (!control->held()) continue;
      if (isUsed(&control->node())) co_return;
      held = true;
    }
  }
  // Once all is let go, the selection may have moved to another part of the same row, such as its
  // feedback field.
  if (isUsed(EventSystem::Selected())) co_return;
  // The list is read anew, as the press that was waited for may have changed it. The answer goes
  // only if it is still the last one, is still blank and more than `least` remain: with a least of
  // 2, two answers stay even if both are blank.
  const QuizWords words = QuestionTypes::Words(context->Data(), key);
  if (words.size() <= least || words.back().Id() != id || !words.back().IsBlank()) co_return;
  if (row) row->SetActive(false);  // the page is built anew only once nobody types there
  Edit(*context, key, true, [](QuizWords& all) { all.pop_back(); });
}

}  // namespace

// Writes the chosen number straight to the data under `key`, without Edit, as it is not part of a
// list of answers. Nothing is rebuilt.
void QuestionTypes::PickNumber(Node& row, QuizEditContext& context, const std::string& key,
                               std::span<const int> offered, int now, const std::function<std::string(int)>& say) {
  CreatorLists::Values(row, offered, now, say, {&context, [&context, key](int chosen) {
                                                  context.Data()[key] = chosen;
                                                  context.Changed();
                                                }});
}

// Builds a card for each answer, then the button for another one, then links the fields for the
// keyboard. `words` is a copy that serves for drawing and for the state at the time of the build;
// the handlers read the data again when they run.
void QuestionTypes::WordRows(Node& parent, QuizEditContext& context, Rows rows) {
  const QuizWords words = Words(context.Data(), rows.key);
  std::vector<Ref<TextField>> fields;
  Ref<Node> lastRow;
  for (size_t i = 0; i < words.size(); ++i) {
    const QuizWord& word = words[i];
    const Row at{context, rows.key, word.Id()};
    Box& card = CreatorUI::Card(parent, "Word", ColorRole::SurfaceSunken, 12, 8, 6);
    // After the loop this is the last card, the only one that may be dropped for being empty.
    lastRow = card.node();
    Box& row = CreatorUI::Row(card, "Row", 8, 38);
    QueltReorder::On(&card, "w:" + rows.key,
                     {&context,
                      [&context, key = rows.key](int from, int to) {
                        Edit(context, key, true, [&](QuizWords& all) { QueltReorder::Move(all, from, to); });
                      }},
                     true, &row.node());
    ::Label& letter = CreatorUI::Words(row, QuestionTypes::Letter(i), TextRole::BodyStrong, ColorRole::TextSecondary);
    Factory::Size(letter.SetAlign(AlignX::Center, AlignY::Middle), 22, 30, 0);
    // The mark is added before the field, so it stands between the letter and the text, and
    // StartBelow counts its width.
    if (rows.mark) rows.mark(row, word);
    TextField& field =
        AddText(row, at, rows.placeholderKey, word.text.In(context.language), &QuizWord::text, TextLength, 38);
    TranslationHint::Add(field, word.text, context.language);
    field.limit = TextLength;
    fields.push_back(field);
    if (rows.pictures) AddPicture(row, at, word.picture.value_or(""));
    (*WordTools)(row.node(), context, rows.key, word);
    if (rows.reacts) (*ReactionTools)(row.node(), context, rows.key, word);
    Ref<Node> asksForFeedback;
    // The feedback field hides behind a button only while it is empty and no headset is in use;
    // otherwise it is open from the start.
    if (rows.feedbackOnDemand && word.feedback.IsEmpty() && !DeviceManager::IsHeadset()) {
      asksForFeedback =
          CreatorUI::IconButton(row, "Feedback", "comment", "quiz.word.feedback.placeholder", {}, ControlSize::Small)
              .node();
    }
    auto remove = [&context, key = rows.key, id = at.id, least = rows.least] {
      Edit(context, key, true, [&](QuizWords& all) {
        // The button was switched on or off at the last build, so the limit is checked again
        // against the current list.
        if (all.size() > least) std::erase_if(all, [&](const QuizWord& one) { return one.Id() == id; });
      });
    };
    CreatorUI::IconButton(row, "Remove", "delete", "quiz.word.remove.tip", {&context, remove}, ControlSize::Small)
        .SetInteractable(words.size() > rows.least);
    if (!word.picture) RowTools::Behind(CreatorUI::FieldBoxOf(field), card);
    if (rows.feedback) {
      TextField& feedback = AddText(card, at, "quiz.word.feedback.placeholder", word.feedback.In(context.language),
                                    &QuizWord::feedback, 0, 32);
      TranslationHint::Add(feedback, word.feedback, context.language);
      StartBelow(feedback, field);
      // The field is built in any case and only hidden, so opening it needs no rebuild.
      if (asksForFeedback) OpenWith(*asksForFeedback, feedback);
    }
  }
  // Shared by the button below the list and by a submit in the last field.
  auto add = [&context, key = rows.key, most = rows.most] { AddWord(context, key, most); };
  QueltButton& more = CreatorUI::Button(parent, rows.addKey, ButtonVariant::Secondary, "add", {&context, add});
  Factory::FillWidth(more);
  more.SetInteractable(words.size() < rows.most);

  // A second pass, because each field needs the one after it, which did not exist yet in the
  // first.
  for (size_t i = 0; i < fields.size(); ++i) {
    TextField& field = *fields[i];
    const Ref<TextField> next = i + 1 < fields.size() ? fields[i + 1] : Ref<TextField>();
    // A submit moves on to the next field. In the last one it adds an answer, unless the list is
    // full or nothing was typed, so repeated submits don't pile up empty rows.
    field.submitted.Listen(
        Action<const std::string&>(&field, [next, add, full = words.size() >= rows.most](const std::string& typed) {
          if (next)
            next->StartTyping();
          else if (!full && !Text::IsBlank(typed))
            add();
        }));
    // True for an answer that was just added, so the author can type at once.
    if (context.focus == FocusOf(rows.key, words[i].Id())) field.StartTyping();
  }
  // There is a field for each word, so without fields words.back() below would have nothing to
  // return.
  if (fields.empty()) return;
  const auto drop = [&context, lastRow, key = rows.key, id = words.back().Id(),
                     least = rows.least](const std::string& typed) {
    // The task runs on over several frames after this handler has returned, so it is given copies
    // and references that it can test, and nothing local to this call.
    if (Text::IsBlank(typed)) DropIfEmpty(Own<QuizEditContext>(&context), lastRow, key, id, least).Forget();
  };
  fields.back()->deselected.Listen(Action<const std::string&>(&context, drop));
}

// With `only`, a press makes this answer right and all others wrong, and pressing the right one
// again leaves it right. Without it, a press flips this answer alone, so several or none can be
// right.
void QuestionTypes::RightTick(Node& row, QuizEditContext& context, const std::string& key, const QuizWord& word,
                              bool only) {
  auto press = [&context, key, id = word.Id(), only] {
    Edit(context, key, true, [&](QuizWords& words) {
      for (QuizWord& one : words) {
        if (one.Id() == id)
          one.right = only || !one.right;
        else if (only)
          one.right = false;
      }
    });
  };
  CreatorUI::IconButton(row, "Right", word.right ? "check_circle" : "trip_origin",
                        word.right ? "quiz.word.right.tip" : "quiz.word.markRight.tip", {&context, press})
      .SetSelected(word.right);
}

// At least two answers remain, so with two of them the remove buttons are off. The "choices" key
// is given to both the rows and the ticks, as they must edit the same list.
void QuestionTypes::AnswerRows(Node& parent, QuizEditContext& context, size_t most, bool onlyOneRight) {
  CreatorUI::Overline(parent, "quiz.edit.answers");
  auto mark = [&context, onlyOneRight](Node& row, const QuizWord& word) {
    RightTick(row, context, "choices", word, onlyOneRight);
  };
  WordRows(parent, context,
           {.key = "choices",
            .addKey = "quiz.edit.addAnswer",
            .least = 2,
            .most = most,
            .mark = mark,
            .pictures = true,
            .feedback = true,
            .feedbackOnDemand = true,
            .reacts = true});
}

}  // namespace Quelt::Creator
