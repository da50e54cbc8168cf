/*
 * Builds the form for the slider question and writes every change straight into context.Data().
 * The callbacks remember a slider's id and a stop's index, not pointers, because Sliders hands out
 * copies. Most of them go through Edit, which reads the list anew, changes one slider and stores
 * the whole list again. Changes to the number of rows, the right marks or the picture end with
 * context.Refresh, while typed texts and the live switch only call context.Changed.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/sliders/SliderSet.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

using Change = std::function<void(SliderSet::Slider&)>;

// Looks the slider up by id in a fresh copy, so a change made since the form was built isn't lost.
// If the id is gone, nothing is written, but Changed and the wanted Refresh still run. Typing
// passes false for rebuild.
void Edit(QuizEditContext& context, const std::string& id, bool rebuild, const Change& change) {
  SliderSet::SliderList sliders = SliderSet::Sliders(context.Data());
  auto found = std::ranges::find(sliders, id, &SliderSet::Slider::id);
  if (found != sliders.end()) {
    change(*found);
    SliderSet::SetSliders(context.Data(), sliders);
  }
  context.Changed();
  if (rebuild) context.Refresh();
}

// A text of a slider or of one of its stops.
TextField& AddText(Node& parent, QuizEditContext& context, const std::string& id, const std::string& placeholder,
                   const LocText& value, std::function<LocText*(SliderSet::Slider&)> text) {
  auto write = [&context, id, text = std::move(text)](const std::string& typed) {
    // Trimmed first, so blanks around the text don't use up the limit.
    const std::string words = Text::Cut(Text::Trim(typed), SliderSet::TextLength);
    Edit(context, id, false, [&](SliderSet::Slider& slider) {
      // The text function returns null if the stop is no longer there, and then the typed words
      // are dropped. Only the text of the language being edited is set.
      if (LocText* found = text(slider)) found->Set(context.language, words);
    });
  };
  TextField& field = CreatorUI::Field(parent, placeholder, value.In(context.language), {&context, write});
  field.limit = SliderSet::TextLength;
  return field;
}

void AddStop(Node& card, QuizEditContext& context, const SliderSet::Slider& slider, size_t index) {
  const SliderSet::Stop& stop = slider.steps[index];
  Box& row = CreatorUI::Row(card, "Stop_" + std::to_string(index), 8, 38);
  // The new value is fixed when the row is built, so pressing sets it rather than flipping
  // whatever is stored. The rebuild then makes a button for the opposite value. Other stops keep
  // their marks, so several can be right at once.
  auto mark = [&context, id = slider.id, index, right = !stop.right] {
    Edit(context, id, true, [&](SliderSet::Slider& one) {
      if (index < one.steps.size()) one.steps[index].right = right;
    });
  };
  CreatorUI::IconButton(row, "Right", stop.right ? "check_circle" : "trip_origin",
                        stop.right ? "quiz.word.right.tip" : "quiz.word.markRight.tip", {&context, mark},
                        ControlSize::Small)
      .SetSelected(stop.right);
  // Makes the function that AddText needs from a member pointer, so label and feedback share the
  // same check of the index. The check runs at each write, as the slider may have fewer stops by
  // then.
  auto part = [index](LocText SliderSet::Stop::* text) {
    return [index, text](SliderSet::Slider& one) -> LocText* {
      return index < one.steps.size() ? &(one.steps[index].*text) : nullptr;
    };
  };
  TextField& label =
      AddText(row, context, slider.id, "quiz.sliders.stop.placeholder", stop.label, part(&SliderSet::Stop::label));
  Factory::Size(CreatorUI::FieldBoxOf(label), -1, -1, 0.8f);
  TextField& feedback = AddText(row, context, slider.id, "quiz.sliders.feedback.placeholder", stop.feedback,
                                part(&SliderSet::Stop::feedback));
  Factory::Size(CreatorUI::FieldBoxOf(feedback), -1, -1, 1.2f);
  // The limit is checked on the stored slider too, not just by the disabled button. Later stops
  // move down by one, so the rows must be rebuilt: their callbacks hold the old indices.
  auto remove = [&context, id = slider.id, index] {
    Edit(context, id, true, [&](SliderSet::Slider& one) {
      if (index < one.steps.size() && one.steps.size() > SliderSet::LeastStops)
        one.steps.erase(one.steps.begin() + static_cast<std::ptrdiff_t>(index));
    });
  };
  CreatorUI::IconButton(row, "Remove", "delete", "quiz.sliders.stopRemove.tip", {&context, remove}, ControlSize::Small)
      .SetInteractable(slider.steps.size() > SliderSet::LeastStops);
}

// Here last means the only slider left, not the final one in the list. It can't be removed.
void AddSlider(Node& parent, QuizEditContext& context, const SliderSet::Slider& slider, size_t index, bool last) {
  Box& card = CreatorUI::Card(parent, "Slider_" + std::to_string(index), ColorRole::SurfaceSunken, 12, 12, 6);
  Box& head = CreatorUI::Row(card, "Head", 8, 38);
  AddText(head, context, slider.id, "quiz.sliders.title.placeholder", slider.title,
          [](SliderSet::Slider& one) { return &one.title; });
  // Changes the list itself, so it can't go through Edit, which hands out a single slider.
  // SetSliders keeps the removed slider's number from being given again.
  auto remove = [&context, id = slider.id] {
    SliderSet::SliderList sliders = SliderSet::Sliders(context.Data());
    if (sliders.size() > 1) {
      std::erase_if(sliders, [&](const SliderSet::Slider& one) { return one.id == id; });
      SliderSet::SetSliders(context.Data(), sliders);
    }
    context.Changed();
    context.Refresh();
  };
  CreatorUI::IconButton(head, "Remove", "delete", "quiz.sliders.remove.tip", {&context, remove}, ControlSize::Small)
      .SetInteractable(!last);
  AddText(card, context, slider.id, "quiz.sliders.help.placeholder", slider.help,
          [](SliderSet::Slider& one) { return &one.help; });
  for (size_t i = 0; i < slider.steps.size(); ++i) AddStop(card, context, slider, i);
  auto add = [&context, id = slider.id] {
    Edit(context, id, true, [](SliderSet::Slider& one) {
      if (one.steps.size() < SliderSet::MostStops) one.steps.emplace_back();
    });
  };
  CreatorUI::Button(card, "quiz.sliders.addStop", ButtonVariant::Ghost, "add", {&context, add}, ControlSize::Small)
      .SetInteractable(slider.steps.size() < SliderSet::MostStops);
}

void AddReveal(Node& parent, QuizEditContext& context) {
  CreatorUI::Overline(parent, "quiz.sliders.reveal");
  const bool has = !TextOf(context.Data(), "revealPicture").empty();
  Box& row = CreatorUI::Row(parent, "RevealPicture", 8, 38);
  // Serves both buttons: a picked link is stored, and an empty one removes the entry, which is how
  // the remove button clears the picture.
  auto write = [&context](const std::string& link) {
    if (link.empty())
      context.Data().erase("revealPicture");
    else
      context.Data()["revealPicture"] = link;
    context.Changed();
    context.Refresh();
  };
  // The callback takes a copy of write, because the local one ends with this function while the
  // button lives on.
  auto pick = [&context, write] {
    CreatorMediaPicker::Pick("IMG", {&context, [write](const std::string& link, const std::string&) { write(link); }});
  };
  CreatorUI::Button(row, has ? "quiz.sliders.reveal.change" : "quiz.sliders.reveal.pick", ButtonVariant::Secondary,
                    "add_photo_alternate", {&context, pick}, ControlSize::Small);
  if (has) {
    CreatorUI::IconButton(row, "Remove", "close", "quiz.sliders.reveal.remove", {&context, [write] { write(""); }},
                          ControlSize::Small);
  }
  auto say = [&context](const std::string& typed) {
    Json& texts = context.Data()["revealText"];
    // Whatever the entry held before, it must be an object before a language can be written into
    // it.
    if (!texts.is_object()) texts = Json::object();
    const std::string text = Text::Cut(Text::Trim(typed), SliderSet::TextLength);
    // An emptied text removes its language instead of storing a blank one.
    if (text.empty())
      texts.erase(context.language);
    else
      texts[context.language] = text;
    context.Changed();
  };
  CreatorUI::Area(parent, "quiz.sliders.reveal.text", TextOf(PartOf(context.Data(), "revealText"), context.language),
                  {&context, say}, 72)
      .limit = SliderSet::TextLength;
}

}  // namespace

void SliderSet::BuildEditor(Node& parent, QuizEditContext& context) const {
  const SliderList sliders = Sliders(context.Data());
  for (size_t i = 0; i < sliders.size(); ++i) AddSlider(parent, context, sliders[i], i, sliders.size() == 1);
  auto add = [&context] {
    SliderList list = Sliders(context.Data());
    // The new id is worked out from the stored data, so the slider has to be stored by SetSliders
    // before another one is made.
    if (list.size() < MostSliders) list.push_back(NewSlider(context.Data()));
    SetSliders(context.Data(), list);
    context.Changed();
    context.Refresh();
  };
  QueltButton& more = CreatorUI::Button(parent, "quiz.sliders.add", ButtonVariant::Secondary, "add", {&context, add},
                                        ControlSize::Small);
  Factory::FillWidth(more);
  more.SetInteractable(sliders.size() < MostSliders);
  auto live = [&context](bool on) {
    context.Data()["live"] = on;
    context.Changed();
  };
  // Without an entry the switch shows on, the same default that the player uses for its notes.
  CreatorUI::SwitchRow(parent, "quiz.sliders.live", "quiz.sliders.live.hint", FlagOf(context.Data(), "live", true),
                       {&context, live});
  AddReveal(parent, context);
}

}  // namespace Quelt::Creator
