/*
 * Builds the dialog for a dialogue's settings: how it is shown, who speaks, how it is played and
 * in which languages. The controls take their values from the studio's dialogue while Fill runs,
 * and their callbacks write back through the studio at once, so nothing waits to be applied on
 * closing. Where an edit changes what other controls show or which rows exist, the callback calls
 * Build afterwards, which fills the modal anew. Callbacks outlive the fill that made them, so they
 * hold ids, member pointers or literals rather than references into the dialogue.
 */
#include "app/activity/dialogues/studio/DialogueSettingsDialog.h"

#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/dialogues/studio/DialogueFields.h"
#include "app/activity/dialogues/studio/DialogueKinds.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/dialogues/studio/DialogueWording.h"
#include "app/activity/lines/DialoguePages.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CalmFields.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltTick.h"
#include "app/making/panels/TranslationHint.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int SettingsOrder = 29005;
constexpr float SettingLabels = 150;

// Variants count too: a speaker who has just one variant of a step, while the step itself names
// someone else, still speaks.
bool Speaks(const DialogueDef& dialogue, const std::string& speaker) {
  return std::ranges::any_of(dialogue.nodes, [&](const DialogueNode& node) {
    return node.speaker == speaker ||
           std::ranges::find(node.variants, speaker, &DialogueLine::speaker) != node.variants.end();
  });
}

}  // namespace

DialogueSettingsDialog::DialogueSettingsDialog(DialogueStudio& studio) : studio_(studio) {
  modal_ = CreatorUI::MakeModal("QueltDialogueSettings", "dialogues.settings.title", 1100, 680, true, SettingsOrder);
  // Clearing the pointer is what turns a later Build into a no-op, since Build tests it first.
  modal_->Closing.Listen(this, [this] { modal_ = nullptr; });
  Build();
  modal_->Show(true);
}

// For edits that touch nothing but the settings. The inner function holds the change by reference,
// so this relies on Do running it before it returns.
void DialogueSettingsDialog::Change(const std::function<void(DialogueSettings&)>& change) {
  studio_->Do([&](DialogueDef& dialogue) { change(dialogue.settings); });
}

// Call it after an edit, not before: Fill reads the dialogue afresh and would otherwise show the
// old state.
void DialogueSettingsDialog::Build() {
  if (!modal_ || !studio_) return;
  modal_->Refill({this, &DialogueSettingsDialog::Fill});
}

void DialogueSettingsDialog::Fill() {
  constexpr float Between = 32;
  const float playingWidth = UI::QueltPhoneSize::IsPhone() ? 560 : 440;  // as its letters
  Box& columns = CreatorUI::Row(*modal_->body, "Columns", Between, -1, Align::UpperLeft);
  columns.node().Get<RowLayout>()->SetExpand(false, true);  // both end at the same height
  Box& people = CreatorUI::Column(columns, "People", Between);
  Box& display = SettingsGroup(people, "Display", "dialogues.settings.display");
  Factory::Size(display, -1, -1, 1, 0);
  Display(display);
  Box& speakers = SettingsGroup(people, "Speakers", "dialogues.speakers.title");
  Factory::Size(speakers, -1, -1, 1, 1);
  Speakers(speakers);
  Box& playing = SettingsGroup(columns, "Playing", "dialogues.settings.playing");
  Factory::Size(playing, playingWidth, -1, 0);
  Playing(playing);
  CreatorUI::Spring(*modal_->footer);
  // Has no edit of its own to make; it just raises Closing, which the constructor listens to.
  CreatorUI::Button(*modal_->footer, "common.done", ButtonVariant::Primary, "check",
                    {this, [this] { modal_->RaiseClosing(); }});
  modal_->Hug(300, 900);
}

void DialogueSettingsDialog::Display(Node& card) {
  Box& row = CreatorUI::Row(card, "Options", 10, -1, Align::UpperLeft);
  row.node().Get<RowLayout>()->SetExpand(false, true);
  for (const char* display : {DialogueSettings::Bubble, DialogueSettings::Subtitle}) {
    const std::string key = std::string("dialogues.display.") + display;
    const bool chosen = studio_->dialogue().settings.display == display;
    Box& option = ChoiceCard(row, std::string("Option_") + display, key, chosen,
                             {this, [this, display] {
                                Change([&](DialogueSettings& settings) { settings.display = display; });
                                // Which card is chosen was settled when the cards were made, so
                                // both must be made again to move the mark.
                                Build();
                              }});
    Factory::Size(option, 10, -1, 1);
  }
}

// ---- who speaks

void DialogueSettingsDialog::Speakers(Node& card) {
  for (const DialogueSpeaker& speaker : studio_->dialogue().speakers) Speaker(card, speaker);
  Box& add = CreatorUI::Grid(card, "Add", {160, 34}, 6);
  // DialogueSpeaker::Player has no button here. This dialog can remove a surplus one but not add
  // one, which is why CanRemove guards the last.
  for (const char* kind : {DialogueSpeaker::Character, DialogueSpeaker::Narrator, DialogueSpeaker::PlayerRole}) {
    CreatorUI::Button(add, std::string("dialogues.speaker.add.") + kind, ButtonVariant::Secondary, "add",
                      {this, [this, kind] { AddSpeaker(kind); }}, ControlSize::Small);
  }
  CreatorUI::Hint(card, "dialogues.speakers.hint");
}

// A speaker can go when no step or variant names it and it is not the only Player. With one Player
// the answer is no even if it never speaks; with two, either may go once it has no lines.
bool DialogueSettingsDialog::CanRemove(const DialogueSpeaker& speaker) const {
  const DialogueDef& dialogue = studio_->dialogue();
  const auto players = std::ranges::count(dialogue.speakers, DialogueSpeaker::Player, &DialogueSpeaker::kind);
  return !Speaks(dialogue, speaker.id) && !(speaker.kind == DialogueSpeaker::Player && players == 1);
}

void DialogueSettingsDialog::Speaker(Node& card, const DialogueSpeaker& speaker) {
  constexpr float InField = 14;  // before the words of fields and lists: what stands in their column begins there too
  // Finds the speaker again by id at the time of the edit. A reference kept from this fill could
  // dangle, as adding or removing speakers moves the elements of the vector. If the id is gone,
  // the edit does nothing.
  const auto change = [this, id = speaker.id](const std::function<void(DialogueSpeaker&)>& edit) {
    studio_->Do([&](DialogueDef& dialogue) {
      if (DialogueSpeaker* open = dialogue.Speaker(id)) edit(*open);
    });
  };
  Box& row = ListRow(card, "Speaker_" + speaker.id, 46);
  DialogueKinds::SpeakerDot(row, &speaker, 28);
  // Players get a plain label in place of a field, so they can't be renamed here.
  if (speaker.kind == DialogueSpeaker::Player) {
    Label& you = CreatorUI::Words(row, speaker.Name(), TextRole::Body);
    you.SetMargins({.left = InField});
    Factory::Size(you, 130, 22, 0);
  } else {
    TextField& name = CreatorUI::Field(
        row, "dialogues.speaker.name.placeholder", speaker.name.In(studio_->language()),
        Action<const std::string&>(this,
                                   [this, change](const std::string& typed) {
                                     // Trimmed before it is cut, so spaces in front don't use up
                                     // the allowed length.
                                     const std::string name = Text::Cut(Text::Trim(typed), LongestName);
                                     // Sets the name in the language the studio is showing; the
                                     // edit leaves the names in other languages as they are.
                                     change([&](DialogueSpeaker& open) { open.name.Set(studio_->language(), name); });
                                     Build();  // its dot has another letter
                                   }),
        130);
    name.limit = LongestName;
    TranslationHint::Add(name, speaker.name, studio_->language());
  }
  CalmFields(row.node());  // the list that follows keeps its edge: else it looks like words
  if (speaker.kind == DialogueSpeaker::Character) {
    // Keeps its own copy of the current default, because the list may be asked for after this
    // method has returned.
    const auto characters = [now = speaker.defaultCharacter] {
      std::vector<CreatorLists::Option> all{{"", QueltLoc::Get("dialogues.speaker.noDefault")}};
      for (const CharacterDef& character : QueltCharacters::Library().Here())
        all.push_back({character.id, character.Name()});
      // A default that is not among the characters here is added at the end, so the list can still
      // show it as the current choice. An empty default matches the first option and adds nothing.
      if (!std::ranges::count(all, now, &CreatorLists::Option::id))
        all.push_back({now, QueltCharacters::Library().NameOf(now)});
      return all;
    };
    CreatorLists::Dropdown(row, characters, speaker.defaultCharacter,
                           {this,
                            [change](const std::string& picked) {
                              change([&](DialogueSpeaker& open) { open.defaultCharacter = picked; });
                            }},
                           UI::QueltPhoneSize::IsPhone() ? 210 : 170);
  } else if (speaker.kind != DialogueSpeaker::Player) {  // its name says it already
    CreatorUI::Label(row, "dialogues.speaker." + speaker.kind, TextRole::Caption, ColorRole::TextSecondary)
        .SetMargins({.left = InField});
  }
  CreatorUI::Spring(row);
  const bool used = Speaks(studio_->dialogue(), speaker.id);
  CreatorUI::IconButton(row, "Remove", "delete", used ? "dialogues.speaker.used.tip" : "dialogues.speaker.remove.tip",
                        {this,
                         [this, id = speaker.id] {
                           // The id is a copy for a reason: erase_if shifts the elements while it
                           // compares, so a reference to the removed speaker's own id would change
                           // midway.
                           studio_->Do([&](DialogueDef& dialogue) {
                             std::erase_if(dialogue.speakers, [&](const DialogueSpeaker& one) { return one.id == id; });
                           });
                           Build();
                         }},
                        ControlSize::Small)
      .SetInteractable(CanRemove(speaker));
}

void DialogueSettingsDialog::AddSpeaker(const std::string& kind) {
  studio_->Do([&](DialogueDef& dialogue) {
    // Starts at the count plus one and climbs to the first free id, since removals leave gaps.
    // With "s1" and "s3" left, the count gives 3, "s3" is taken, and the new speaker becomes "s4".
    // The same number goes into the default name.
    size_t number = dialogue.speakers.size() + 1;
    while (dialogue.Speaker("s" + std::to_string(number))) ++number;
    DialogueSpeaker& speaker = dialogue.speakers.emplace_back();
    speaker.id = "s" + std::to_string(number);
    speaker.kind = kind;
    speaker.name.Set(studio_->language(),
                     QueltLoc::Get("dialogues.speaker." + kind + ".defaultName", {static_cast<int64_t>(number)}));
  });
  Build();
}

// ---- how it is played

void DialogueSettingsDialog::Playing(Node& card) {
  const DialogueSettings& settings = studio_->dialogue().settings;
  // Makes the callback for any setting that is a string. The member pointer is captured by value
  // and applied to the settings that Change hands over, not to the reference above, which serves
  // only to read the values to show.
  const auto word = [this](std::string DialogueSettings::* field) {
    return Action<const std::string&>(this, [this, field](const std::string& picked) {
      Change([&](DialogueSettings& open) { open.*field = picked; });
    });
  };
  // The tip's key follows from the row's: "dialogues.settings.mode" gets
  // "dialogues.settings.mode.tip". Pass false for a row that has no such text.
  const auto row = [&](const char* key, bool tip = true) -> Box& {
    return CreatorUI::LabelledRow(card, key, SettingLabels, tip ? std::string(key) + ".tip" : "");
  };
  DialogueFields::Choice(row("dialogues.settings.advance", false), "dialogues.advance.",
                         {DialogueSettings::AfterVoice, DialogueSettings::OnContinue}, settings.advance,
                         word(&DialogueSettings::advance));
  DialogueFields::Choice(row("dialogues.settings.mode"), "dialogues.mode.",
                         {DialogueModes::All.begin(), DialogueModes::All.end()}, settings.defaultMode,
                         word(&DialogueSettings::defaultMode));
  // Each name yields two text keys, so "record" needs "dialogues.settings.record" and
  // "dialogues.settings.record.hint". A new switch takes a pair here and those two texts.
  const std::pair<const char*, bool DialogueSettings::*> switches[] = {{"showHistory", &DialogueSettings::showHistory},
                                                                       {"showLeave", &DialogueSettings::showLeave},
                                                                       {"points", &DialogueSettings::points},
                                                                       {"record", &DialogueSettings::record},
                                                                       {"skippable", &DialogueSettings::skippable}};
  for (const auto& [name, field] : switches) {
    const std::string key = std::string("dialogues.settings.") + name;
    CreatorUI::SwitchRow(card, key, key + ".hint", settings.*field,
                         {this, [this, field](bool on) {
                            Change([&](DialogueSettings& open) { open.*field = on; });
                            // The one switch that decides whether another row exists, the choice
                            // of skipLines below; the others need no new fill.
                            if (field == &DialogueSettings::skippable) Build();
                          }});
  }
  // Hiding the row leaves the stored skipLines alone, so the earlier choice is back when skipping
  // is switched on again.
  if (settings.skippable) {
    DialogueFields::Choice(row("dialogues.settings.skipLines"), "dialogues.skipLines.",
                           {DialogueSettings::SkipHeard, DialogueSettings::SkipAll}, settings.skipLines,
                           word(&DialogueSettings::skipLines));
  }
  CreatorUI::SliderRow(
      card, "dialogues.settings.pause", 2, 15, settings.pauseDistance,
      [](float value) { return QueltLoc::Get("characters.metres.value", {Numbers::RoundToInt(value)}); },
      {this,
       [this](float value) {
         // The slider gives fractions but whole metres are stored: 7.4 becomes 7. The label rounds
         // as well, so it doesn't show a fraction that would be lost.
         studio_->Type("pause",
                       [&](DialogueDef& dialogue) { dialogue.settings.pauseDistance = Numbers::Round(value); });
       }},
      SettingLabels, "dialogues.settings.pause.tip");
  // One text for each entry of Choices and in the same order, because the dropdown deals in
  // positions: the chosen one is worked out from Choices below, and the picked one indexes
  // straight into it. An entry of 0 reads as the whole text.
  std::vector<std::string> pages;
  for (int letters : DialoguePages::Choices)
    pages.push_back(letters ? QueltLoc::Get("dialogues.pages.letters", {letters})
                            : QueltLoc::Get("dialogues.pages.whole"));
  auto chosen = std::ranges::find(DialoguePages::Choices, settings.pageLetters);
  // A stored number that is no longer offered shows as the default, but stays stored until someone
  // picks. DefaultLetters must itself be in Choices, or the position would lie past the end.
  if (chosen == DialoguePages::Choices.end())
    chosen = std::ranges::find(DialoguePages::Choices, DialoguePages::DefaultLetters);
  CreatorUI::Dropdown(row("dialogues.settings.pages"), pages, static_cast<int>(chosen - DialoguePages::Choices.begin()),
                      {this, [this](int picked) {
                         Change([&](DialogueSettings& open) {
                           open.pageLetters = DialoguePages::Choices[static_cast<size_t>(picked)];
                         });
                       }});
  CreatorUI::Field(row("dialogues.settings.scenarioName"), "dialogues.settings.scenarioName.placeholder",
                   studio_->dialogue().scenarioName,
                   {this, [this](const std::string& typed) {
                      // What is stored is the slug, which may differ from what was typed; the new
                      // fill puts the stored form into the field.
                      studio_->Do([&](DialogueDef& dialogue) { dialogue.scenarioName = DialogueWording::Slug(typed); });
                      Build();
                    }});
  Languages(row("dialogues.settings.languages"));
}

void DialogueSettingsDialog::Languages(Node& row) {
  const std::vector<std::string>& chosen = studio_->dialogue().languages;
  for (const char* code : {"en", "fr"}) {
    QueltButton& button = CreatorUI::Button(row, std::string("characters.lang.") + code, ButtonVariant::Secondary, "",
                                            {this, [this, code] { Toggle(code); }}, ControlSize::Small);
    button.node().name = std::string("Lang_") + code;
    // The selection is read from the dialogue here and not flipped by the click, so Toggle has to
    // end with Build, also to show a change of the studio's language in the speakers' names.
    button.SetSelected(std::ranges::find(chosen, code) != chosen.end());
    UI::QueltTick::Add(button);
  }
}

void DialogueSettingsDialog::Toggle(const std::string& language) {
  // A reference into the dialogue, so whether the language was there is noted before the edit
  // changes the list.
  const std::vector<std::string>& now = studio_->dialogue().languages;
  const bool had = std::ranges::find(now, language) != now.end();
  // The last language can't be switched off. This keeps the list from becoming empty, which both
  // uses of languages[0] below depend on.
  if (had && now.size() == 1) return;
  studio_->Do([&](DialogueDef& dialogue) {
    if (!had) {
      dialogue.languages.push_back(language);
      return;
    }
    std::erase(dialogue.languages, language);
    // Runs after the erase, so the first entry is one that remains: with "en" and "fr" and "en" as
    // main, removing "en" makes "fr" the main language.
    if (dialogue.mainLanguage == language) dialogue.mainLanguage = dialogue.languages[0];
  });
  // Moves the studio off a language that has just been removed. It must follow the edit, as the
  // first entry before it could be the removed one.
  if (had && studio_->language() == language) studio_->SetLanguage(studio_->dialogue().languages[0]);
  Build();
}

}  // namespace Quelt::Creator
