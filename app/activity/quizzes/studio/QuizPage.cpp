/*
 * Draws the chosen section, pool or question of a quiz into one page and writes what is typed or
 * pressed there back into the quiz document. Build runs when the studio raises Looked and refills
 * the page through Fill, which picks the builder for what is chosen. Handlers whose change alters
 * the page's own controls mostly ask for BuildSoon, which builds in the next frame. number_,
 * unwritten_ and pills_ point into the present fill, so Fill drops them first, and ShowNumber,
 * Write and ShowVoices do nothing while theirs is null. Handlers for questions and pools keep ids,
 * not references, as the items may have moved or gone by the time they run.
 */
#include "app/activity/quizzes/studio/QuizPage.h"

#include "app/activity/questions/QuestionEditor.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/studio/QuizParts.h"
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/panels/LeadingField.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr float Width = 720;
constexpr size_t LongestText = 600, LongestTitle = 60;
}  // namespace

QuizPage::QuizPage(QuizStudio& studio) : studio_(studio) {
  page_ = studio.window().Page(Width);
  view_ = page_->node().Above<ScrollView>();
  studio.Looked.Listen(this, &QuizPage::Build);
  // Only an edit with an empty place counts the number again, as questions may have moved. One
  // that names a place is skipped. Neither rebuilds the page here, so a field in use stays as it
  // is.
  studio.document().Edited.Listen(this, [this](const std::string& place) {
    if (place.empty()) ShowNumber();
  });
  Build();
}

void QuizPage::Show(bool on) { view_->node().SetActive(on); }

void QuizPage::BuildSoon() {
  // The first call sets coming_ and starts the wait. Calls that follow before the rebuild find it
  // set and do nothing, so three calls in one frame give one rebuild.
  if (!std::exchange(coming_, true)) BuildLater().Forget();
}

Task<> QuizPage::BuildLater() {
  // The handlers here that call BuildSoon belong to controls on this very page, so the refill
  // waits until they have returned.
  co_await NextFrame();
  // The page may have ended during the wait. A Build that ran meanwhile has already cleared
  // coming_, and then there is nothing left to do.
  if (!Ended() && std::exchange(coming_, false)) Build();
}

void QuizPage::Build() {
  coming_ = false;
  // shown_ still holds the last fill here, since Fill sets it later. For another question or
  // language the keyboard is let go before Clear, while the field that has it still exists. The
  // same question goes straight to Refill.
  if (shown_ != studio_->selected() + "|" + studio_->language()) {  // another question
    CreatorUI::LetGoOfKeyboard(*page_);
    CreatorUI::Clear(*page_);
  }
  CreatorUI::Refill(*page_, {this, &QuizPage::Fill});
}

void QuizPage::Fill() {
  pills_ = nullptr;
  number_ = nullptr;
  unwritten_ = nullptr;
  const std::string what = studio_->selected() + "|" + studio_->language();
  // The scroll position is set back only when the question or language has changed, so a rebuild
  // after a press leaves the reader where they were.
  if (std::exchange(shown_, what) != what) view_->SetPosition({0, 1});
  const QuizItem* item = studio_->Item();
  // A pool is a QuizItem too, so IsPool has to be asked before the branch for questions. With
  // neither a section nor an item the page says that nothing is chosen.
  if (const QuizSection* section = studio_->Section())
    BuildSection(*section);
  else if (item && item->IsPool())
    BuildPool(*item);
  else if (item)
    BuildQuestion(*item);
  else
    CreatorUI::EmptyState(*page_, "quiz", "quiz.edit.nothing", "quiz.edit.nothing.hint");
}

// ---- a section

void QuizPage::BuildSection(const QuizSection& section) {
  const QuizDef& quiz = studio_->quiz();
  CreatorUI::Overline(*page_, "quiz.section.title");
  CreatorUI::Field(*page_, "quiz.section.placeholder", section.title.In(studio_->language()),
                   {this,
                    [this, id = section.id](const std::string& typed) {
                      // The section is looked up again by its id, and typing for one that is gone
                      // changes nothing. Trimming comes before cutting, so blanks at the ends
                      // don't count towards the 60.
                      studio_->document().Do([&](QuizDef& open) {
                        const auto named = std::ranges::find(open.sections, id, &QuizSection::id);
                        if (named != open.sections.end())
                          named->title.Set(studio_->language(), Text::Cut(Text::Trim(typed), LongestTitle));
                      });
                    }})
      .limit = LongestTitle;
  CreatorUI::Hint(*page_, "quiz.section.hint");
  Box& row = CreatorUI::Row(*page_, "Actions", 8, 36);
  // The index is taken while building: at place 2 the button swaps sections 2 and 1, and the
  // rebuild finds the new place. At place 0 the button is off, since there is no section before
  // it.
  const auto place = std::ranges::find(quiz.sections, section.id, &QuizSection::id) - quiz.sections.begin();
  CreatorUI::Button(row, "quiz.section.up", ButtonVariant::Secondary, "arrow_upward",
                    {this,
                     [this, place] {
                       studio_->document().Do([&](QuizDef& open) {
                         std::swap(open.sections[static_cast<size_t>(place)],
                                   open.sections[static_cast<size_t>(place - 1)]);
                       });
                       BuildSoon();
                     }},
                    ControlSize::Small)
      .SetInteractable(place > 0);
  // This asks SectionOf rather than item.section, so questions that name no existing section count
  // for the first one. Only an empty section can be deleted, and never the last one left.
  const bool holds = std::ranges::any_of(
      quiz.items, [&](const QuizItem& item) { return QuizParts::SectionOf(quiz, item) == section.id; });
  CreatorUI::Button(row, "quiz.section.delete", ButtonVariant::Ghost, "delete",
                    {this,
                     [this, id = section.id] {
                       studio_->document().Do([&](QuizDef& open) {
                         std::erase_if(open.sections, [&](const QuizSection& one) { return one.id == id; });
                       });
                       studio_->Select({});
                     }},
                    ControlSize::Small, holds ? "quiz.section.delete.notEmpty" : "")
      .SetInteractable(!holds && quiz.sections.size() > 1);
}

// ---- a pool

void QuizPage::BuildPool(const QuizItem& pool) {
  const QuizDef& quiz = studio_->quiz();
  CreatorUI::Overline(*page_, "quiz.pool.title");
  CreatorUI::Hint(*page_, "quiz.pool.hint");
  // Ids in the pool whose question no longer exists aren't counted. An empty pool still offers one
  // entry, so the list below is never empty.
  const auto members = static_cast<int>(
      std::ranges::count_if(pool.pool, [&](const std::string& id) { return quiz.Item(id) != nullptr; }));
  std::vector<std::string> draws;
  for (int i = 1; i <= std::max(1, members); ++i)
    draws.push_back(QueltLoc::Get("quiz.pool.drawN", {i, std::max(1, members)}));
  Box& row = CreatorUI::LabelledRow(*page_, "quiz.pool.draw", 140, "quiz.pool.draw.tip");
  // draw counts from 1 and the list from 0. With three entries a draw of 2 selects index 1, while
  // a draw of 5 lies outside and shows the first.
  const int chosen = pool.draw >= 1 && pool.draw <= static_cast<int>(draws.size()) ? pool.draw - 1 : 0;
  CreatorUI::Dropdown(row, draws, chosen, {this, [this, id = pool.id](int index) {
                                             studio_->document().Do([&](QuizDef& open) {
                                               if (QuizItem* drawn = open.Item(id)) drawn->draw = index + 1;
                                             });
                                           }});
  CreatorUI::Overline(*page_, "quiz.pool.members");
  // Questions of other pools are left out, so this list can't put one question into two pools.
  // Those of this pool stay in, or they couldn't be switched off.
  const std::set<std::string_view> taken = QuizParts::InPools(quiz, pool.id);
  for (const QuizItem* question : quiz.Questions()) {
    if (taken.contains(question->id)) continue;
    const bool in = std::ranges::count(pool.pool, question->id);
    const std::string words = QuestionTypes::Say(question->text, studio_->language());
    Toggle& toggle = CreatorUI::SwitchRow(
        *page_, "", "", in,
        {this, [this, id = pool.id, member = question->id](bool on) {
           // The members decide how many questions can be drawn, so the page is built again to
           // renew that list as well.
           studio_->document().Do([&](QuizDef& open) { QuizParts::PutInPool(open, id, member, on); });
           BuildSoon();
         }});
    // The words are the quiz's own and no text key, so they are set on the label afterwards. Tags
    // are off, so that signs typed in a question aren't read as formatting.
    if (Label* label = toggle.node().parent()->Below<Label>()) {
      label->SetTags(false).SetText(question->Label(quiz) + "  " +
                                    (words.empty() ? QueltLoc::Get("quiz.question.empty") : words));
    }
  }
}

// ---- a question

void QuizPage::BuildQuestion(const QuizItem& item) {
  AddHead(item);
  AddText(item);
  // The editor changes the answers by itself and then calls back, so the document is only told
  // that it was written, and at which place.
  QuestionEditor::Make(*page_, studio_->document().shared(), item.id, studio_->language(),
                       {this, [this, id = item.id] { studio_->document().Written(PlaceIn(id)); }});
}

// The typing in one field is one change, and so is a drag of a slider. Each press is a change of its own.
std::string QuizPage::PlaceIn(const std::string& question) {
  // Finds the control in use: a text field that is being typed in, or any other control that is
  // held. The number grows when that differs from last time. With edits_ at 4, the first letter in
  // a field gives "q1/5", further letters there give "q1/5" again, and a press elsewhere gives
  // "q1/6".
  const auto& controls = Control::All();
  const auto used = std::ranges::find_if(controls, [](const Control* control) {
    const auto* field = dynamic_cast<const TextField*>(control);
    return field ? field->typing() : control->held();
  });
  const Node* now = used == controls.end() ? nullptr : &(*used)->node();
  // With no control in use the number always grows, so two such changes in a row are never taken
  // for one.
  if (!now || used_ != now) ++edits_;
  used_ = Ref<const Node>(now);
  return question + "/" + std::to_string(edits_);
}

void QuizPage::AddHead(const QuizItem& item) {
  Box& row = CreatorUI::Row(*page_, "Head", 10, 40);
  // A type that isn't known leaves this null. The button then shows the help icon and the unknown
  // type text, and the description is left out.
  const IQuestionType* known = QuestionTypes::Get(item.type);
  QueltButton& type = CreatorUI::Button(row, "", ButtonVariant::Secondary, known ? known->Icon() : "help", {},
                                        ControlSize::Small, "quiz.edit.type.tip");
  type.node().name = "Type";
  type.label->SetText(QueltLoc::Get(known ? known->NameKey() : "quiz.check.unknownType"));
  type.clicked.Listen(this,
                      [this, &type] { studio_->PickType(type.node().Need<Box>(), {this, &QuizPage::ChangeType}); });
  number_ = CreatorUI::Words(row, "", TextRole::BodySmall, ColorRole::TextSecondary);
  ShowNumber();
  if (known) CreatorUI::Hint(*page_, known->DescriptionKey());
}

void QuizPage::ShowNumber() {
  const QuizItem* item = studio_->Item();
  if (!number_ || !item) return;
  const std::vector<QuizParts::Row> rows = QuizParts::Rows(studio_->quiz());
  const auto row = std::ranges::find(rows, item->id, &QuizParts::Row::item);
  // The number is the one from Rows, so it matches the order in which the quiz is read: the second
  // question of a pool that follows one loose question is 3. A pool has 0 and shows no number.
  const int number = row == rows.end() ? 0 : row->number;
  number_->SetText(number ? QueltLoc::Get("quiz.edit.number", {number, studio_->quiz().Questions().size()}) : "");
}

void QuizPage::AddText(const QuizItem& item) {
  const std::string& language = studio_->language();
  const std::string id = item.id;
  Box& card = CreatorUI::Card(*page_, "Question", ColorRole::SurfaceSunken, 12, 14, 10);
  TextField& field = CreatorUI::Area(
      card, item.type == "truefalse" ? "quiz.edit.statement.placeholder" : "quiz.edit.question.placeholder",
      item.text.In(language), {}, 84);
  field.node().name = "QuestionText";
  LeadWith(field, TextRole::Heading);
  CreatorUI::FieldBoxOf(field).Get<UI::QueltField>()->ShowEdgeOnlyInUse();
  if (DeviceManager::IsDesktop()) {  // its words stand in line with what is below, and the edge that comes around them
    constexpr float Around = 10;
    // The box reaches 10 beyond the card's content on both sides and the row inside is padded by
    // the same 10, so the words stay where they were.
    CreatorUI::FieldBoxOf(field).Get<ColumnLayout>()->SetPadding({-Around, -Around, 0, 0});
    auto& inside = *field.node().Child("Row")->Get<RowLayout>();
    inside.SetPadding({Around, Around, inside.padding().top, inside.padding().bottom});
  }
  // A text of 750 characters gets a limit of 750 instead of 600, so words that are already there
  // fit.
  field.limit = static_cast<int>(std::max(LongestText, Text::Length(field.text())));  // pasted ones may be longer
  // The language is copied into the handler, so the words go to the one this field was built for,
  // even if the studio shows another by the time the typing ends. Text that hasn't changed returns
  // early and makes no change in the document.
  const auto write = [this, id, language](const std::string& typed) {
    const QuizItem* open = studio_->quiz().Item(id);
    if (!open || open->text.In(language) == typed) return;
    studio_->document().Type(id, [&](QuizDef& quiz) { quiz.Item(id)->text.Set(language, typed); });
  };
  // While typing, only a wholly blank text is turned into an empty one. Trimming here would take
  // away the space between two words as it is typed.
  field.changed.Listen(Action<const std::string&>(
      this, [write](const std::string& typed) { write(Text::IsBlank(typed) ? "" : typed); }));
  // The trimmed text is written before EndTyping, so that it still belongs to the same typing.
  field.ended.Listen(Action<const std::string&>(this, [this, write](const std::string& typed) {
    write(Text::Trim(typed));
    studio_->document().EndTyping();
  }));
  const std::string main = item.text.In(studio_->quiz().mainLanguage);
  if (language != studio_->quiz().mainLanguage && item.text.In(language).empty() && !main.empty()) {
    CreatorUI::Words(card, QueltLoc::Get("quiz.edit.mainSays", {main}), TextRole::Caption, ColorRole::TextMuted)
        .SetWrap(true);
  }
  AddMedia(card, item);
  // Only a question without words in both this language and the main one takes the keyboard. A
  // missing translation shows the main words above instead and waits to be clicked.
  unwritten_ = item.text.In(language).empty() && main.empty() ? &field : nullptr;
  Write();
}

void QuizPage::Write() {
  if (unwritten_) unwritten_->StartTyping();
}

void QuizPage::AddMedia(Node& card, const QuizItem& item) {
  Box& row = CreatorUI::Row(card, "Media", 8, 36);
  const std::string picture = item.picture.value_or("");
  const bool has = !picture.empty();
  CreatorUI::Button(
      row, has ? "quiz.edit.changePicture" : "quiz.edit.addPicture", ButtonVariant::Ghost, "add_photo_alternate",
      {this,
       [this, id = item.id] {
         // The id is kept from when the picker was opened, so the picture goes to that question
         // even if another has been chosen since.
         CreatorMediaPicker::Pick(
             "IMG", {this, [this, id](const std::string& link, const std::string&) { SetPicture(id, link); }});
       }},
      ControlSize::Small, "quiz.edit.picture.tip");
  if (has) {
    Box& thumbnail = CreatorUI::Card(row, "Picture", ColorRole::Surface, 6, 0, 0);
    Factory::Size(thumbnail, 52, 34, 0, 0);
    Image& image = Factory::Rect(thumbnail, "Art").node().Add<Image>();
    CreatorUI::Loose(image);
    Factory::Stretch(image.box());
    image.SetKeepsAspect(true);
    image.pointerTarget = false;
    // The image stays hidden until FetchPicture has a sprite for it, and remains so if none comes.
    image.node().SetActive(false);
    FetchPicture(picture, image).Forget();
    CreatorUI::IconButton(row, "RemovePicture", "close", "quiz.edit.removePicture.tip",
                          {this, [this, id = item.id] { SetPicture(id, {}); }}, ControlSize::Small);
  }
  CreatorUI::Spring(row);
  Box& voice = CreatorUI::Row(row, "Voice", 6, 36);
  Factory::Size(voice, -1, 36, 0);
  studio_->voices().Controls(voice, item.id, studio_->language());
  pills_ = CreatorUI::Row(card, "Voices", 6).node();
  ShowVoices();
}

Task<> QuizPage::FetchPicture(std::string link, Ref<Image> into) {
  const Own<Sprite> picture = co_await CreatorPictures::GetFor(link, into);
  // The page may have been refilled during the wait, and then the image is gone.
  if (!picture || !into) co_return;
  into->SetSprite(picture);
  into->node().SetActive(true);
}

void QuizPage::ShowVoices() {
  const QuizItem* item = studio_->Item();
  if (!item || !pills_) return;
  CreatorUI::Clear(*pills_);
  studio_->voices().Pills(*pills_, item->id, studio_->quiz().languages);
  // Without a single pill the row is switched off.
  pills_->SetActive(!pills_->children().empty());
}

void QuizPage::SetPicture(const std::string& question, const std::string& link) {
  studio_->document().Do([&](QuizDef& quiz) {
    // An empty link is stored as no picture at all, which is how the remove button uses this
    // method too.
    if (QuizItem* item = quiz.Item(question)) item->picture = link.empty() ? std::nullopt : std::optional(link);
  });
  BuildSoon();
}

void QuizPage::ChangeType(const std::string& type) {
  const QuizItem* item = studio_->Item();
  // Picking the type it already has does nothing, so its answers aren't reset.
  if (item && item->type != type) AskType(type).Forget();
}

// Its answers go with the old type.
Task<> QuizPage::AskType(std::string type) {
  // The id is kept before the question is asked, as another item may be chosen while the popup is
  // open.
  const std::string id = studio_->selected(), title = QueltLoc::Get("quiz.edit.changeType.title"),
                    body = QueltLoc::Get("quiz.edit.changeType.body"),
                    yes = QueltLoc::Get("quiz.edit.changeType.confirm"), no = QueltLoc::Get("common.cancel");
  const QuizItem* item = studio_->Item();
  const IQuestionType* before = QuestionTypes::Get(item->type);
  // Answers that still equal the type's default hold no work, so the type changes without asking.
  // For an unknown type there is no default to compare with, and it always asks.
  const bool untouched = before && item->data == before->CreateDefault(studio_->quiz().mainLanguage);
  if (!untouched &&
      co_await UI::QueltPopup::Ask({.title = title, .message = body, .confirm = yes, .cancel = no}) != UI::Answer::Yes)
    co_return;
  // After the wait the page may have ended or the question may have been deleted. The item is
  // looked up anew, since the pointer from before the wait may no longer hold.
  if (Ended() || !studio_->quiz().Item(id)) co_return;
  studio_->document().Do([&](QuizDef& quiz) { QuizParts::ChangeType(*quiz.Item(id), type, studio_->language()); });
  studio_->Looked();
}

}  // namespace Quelt::Creator
