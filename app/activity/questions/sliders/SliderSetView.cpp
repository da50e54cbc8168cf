/*
 * Shows the sliders to a learner, first to be set and later with the result. SlidersView keeps a
 * copy of the sliders and one object, at, with the chosen stop of each; it is both the saved state
 * and the answer that is confirmed. A choice comes from a StopTrack into Pick, which saves it and
 * then renews the note, the count and the confirm button. In the reveal the same view starts from
 * the given answer, with locked tracks and no confirm button.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/questions/sliders/SliderSet.h"
#include "app/activity/questions/sliders/StopTrack.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/widgets/QueltEffects.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

class SlidersView final : public Component {
 public:
  Own<QuizPlayContext> context;
  SliderSet::SliderList sliders;
  Json at = Json::object();  // the chosen stop of each

  // The context, the sliders and at must be set before this runs. The notes get their full number
  // first, because BuildSlider fills them by index.
  void Build(Node& parent) {
    notes_.resize(sliders.size());
    for (size_t i = 0; i < sliders.size(); ++i) BuildSlider(parent, i);
    if (context->reveal) return;
    // Both callbacks hold a Ref and test it, so once the view is gone they give an empty answer
    // and false.
    confirm_ = QuestionTypes::Confirm(
        parent, *context, [self = Ref<SlidersView>(*this)] { return self ? self->at : Json(); },
        [self = Ref<SlidersView>(*this)] { return self && self->Count() == self->sliders.size(); });
    ShowCount();
  }

 private:
  struct Note {
    Ref<Image> plate;
    Ref<Label> words;
  };
  // Counts only stops that still exist. A saved index whose stop was removed leaves its slider
  // unset, so it has to be set again before confirming.
  size_t Count() const {
    size_t count = 0;
    for (size_t i = 0; i < sliders.size(); ++i) count += StopOf(i) != nullptr;
    return count;
  }
  const SliderSet::Stop* StopOf(size_t index) const {
    const auto stop = static_cast<size_t>(SliderSet::Chosen(at, sliders[index].id));  // none: far beyond the last
    return stop < sliders[index].steps.size() ? &sliders[index].steps[stop] : nullptr;
  }

  void BuildSlider(Node& parent, size_t index);
  void ShowNote(size_t index);
  void ShowCount();
  void Pick(size_t index, int stop) {
    // Stored first, because ShowNote and ShowCount read the choice from at. The copy in the state
    // is what BuildPlayer starts from when the question is built again.
    at[sliders[index].id] = stop;
    (*context->state)["at"] = at;
    ShowNote(index);
    ShowCount();
    context->Changed();
  }

  std::vector<Note> notes_;
  Ref<QueltButton> confirm_;
};

void SlidersView::BuildSlider(Node& parent, size_t index) {
  const SliderSet::Slider& slider = sliders[index];
  const std::string& language = context->language;
  Box& card = CreatorUI::Card(parent, "Slider_" + slider.id, ColorRole::SurfaceSunken, 12, 16, 6);
  CreatorUI::Words(card, QuestionTypes::Say(slider.title, language), TextRole::Subheading).SetWrap(true);
  if (const std::string help = QuestionTypes::Say(slider.help, language); !help.empty())
    CreatorUI::Words(card, help, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true);

  StopTrack::Look look{.at = SliderSet::Chosen(at, slider.id), .locked = context->reveal};
  const SliderSet::Stop* chosen = StopOf(index);
  // While one plays the mark stays empty, so the track keeps its neutral colour.
  if (context->reveal && chosen) look.mark = chosen->right;
  // An empty mark isn't equal to false, so the right stop is pointed out only after a wrong
  // choice, not on a slider that was left unset.
  if (context->reveal && context->showRight && look.mark == false) look.rightAt = slider.RightStop();
  if (!chosen) look.at = -1;  // the creator has removed that stop
  std::vector<std::string> labels;
  for (const SliderSet::Stop& stop : slider.steps) labels.push_back(QuestionTypes::Say(stop.label, language));
  // Picked is set after Make, which shows the starting stop without telling, so building the view
  // doesn't count as a choice.
  StopTrack::Make(card, labels, look).Picked = {this, [this, index](int stop) { Pick(index, stop); }};

  Image& plate = Factory::Panel(card, "Note", ColorRole::Surface, 10);
  Factory::Column(plate, 0, {12, 12, 12, 12});
  // Must be in place before ShowNote, which writes to this entry.
  notes_[index] = {plate, CreatorUI::Words(plate, "", TextRole::BodySmall)};
  notes_[index].words->SetWrap(true);
  ShowNote(index);
}

// While one plays, its colour doesn't tell whether the stop is right.
void SlidersView::ShowNote(size_t index) {
  const SliderSet::Stop* stop = StopOf(index);
  // During play the feedback shows only if live is on, which is also the default. In the reveal it
  // shows in either case.
  const bool told = context->reveal || FlagOf(context->item.data, "live", true);
  const std::string text = stop && told ? QuestionTypes::Say(stop->feedback, context->language) : std::string();
  Note& note = notes_[index];
  note.words->SetText(text);
  note.plate->node().SetActive(!text.empty());
  // In the reveal a slider without a valid stop takes the same colour as a wrong one, though its
  // note is hidden as it has no text.
  const ColorRole role = !context->reveal      ? ColorRole::Accent
                         : stop && stop->right ? ColorRole::Success
                                               : ColorRole::Danger;
  if (auto* themed = note.plate->node().Get<UI::QueltThemedImage>()) themed->SetEnabled(false);
  note.plate->SetColor(CreatorUI::Alpha(UI::QueltPaper::At(node(), role), 0.12f));
}

void SlidersView::ShowCount() {
  const int count = static_cast<int>(Count()), all = static_cast<int>(sliders.size());
  context->Hint(QueltLoc::GetIn(context->language, "quiz.sliders.count", {count, all}));
  // The same condition as in Build: with two of three sliders set, the button isn't ready.
  QuestionTypes::Ready(confirm_.Get(), count == all);
}

}  // namespace

void SliderSet::Revealed(Node& parent, const QuizPlayContext& context) {
  const std::string picture = TextOf(context.item.data, "revealPicture");
  LocText words;
  if (const Json& texts = PartOf(context.item.data, "revealText"); texts.is_object()) {
    // An entry that isn't text becomes an empty one, so it can't make the card appear on its own.
    for (const auto& [language, text] : texts.items()) words.Set(language, AsText(text).value_or(""));
  }
  const std::string text = QuestionTypes::Say(words, context.language);
  if (picture.empty() && text.empty()) return;
  Box& card = CreatorUI::Card(parent, "Revealed", ColorRole::Surface, 14, 16, 12);
  CreatorUI::Edge(card, UI::QueltPaper::At(card.node(), ColorRole::Success));
  Box& row = CreatorUI::Row(card, "Row", 16);
  if (!picture.empty()) {
    Image& frame = Factory::Panel(row, "Picture", ColorRole::SurfaceSunken, 10);
    Factory::Size(frame, 180, 180, 0, 0);
    CreatorPicture::Show(frame, picture, {.inset = 6});
  }
  if (!text.empty()) Factory::Size(CreatorUI::Words(row, text).SetWrap(true), 10, -1, 1);
  UI::QueltPop::On(card, 0.04f);
}

void SliderSet::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  Box& column = CreatorUI::Column(parent, "Sliders", QuizLook::Gap);
  // Needs every slider to be right. It is added before the sliders, so it comes first in the
  // column.
  if (context.reveal && Grade(context.item, context.given).right) Revealed(column, context);
  // The fields are filled in the callback of Add, before Build reads them.
  column.node()
      .Add<SlidersView>([&](SlidersView& made) {
        made.context = Own(&context);
        made.sliders = Sliders(context.item.data);
        const Json& kept = context.reveal ? context.given : PartOf(*context.state, "at");
        // Anything but an object is ignored. The view then keeps its empty object, into which Pick
        // can write by id.
        if (kept.is_object()) made.at = Json(kept);
      })
      .Build(column);
}

}  // namespace Quelt::Creator
