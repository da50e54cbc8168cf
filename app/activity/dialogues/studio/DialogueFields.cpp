#include "app/activity/dialogues/studio/DialogueFields.h"

#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/dialogues/studio/DialogueWording.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/panels/TranslationHint.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

void DialogueFields::Speaker(Node& parent, DialogueStudio& studio, const DialoguePlace& place, float labelWidth) {
  const DialogueDef& dialogue = studio.dialogue();
  const DialogueLine* line = place.Line(dialogue);
  std::vector<std::string> names, ids;
  for (const DialogueSpeaker& speaker : dialogue.speakers) {
    names.push_back(speaker.Name());
    ids.push_back(speaker.id);
  }
  const int chosen = line ? CreatorLists::PlaceIn(ids, line->speaker, -1) : -1;
  constexpr std::string_view Key = "dialogues.line.speaker";
  Node* host = &parent;
  if (labelWidth > 0)
    host = &CreatorUI::LabelledRow(parent, Key, labelWidth).node();
  else
    FieldName(parent, Key);
  CreatorUI::Dropdown(*host, names, chosen, {&studio, [&studio, place, ids](int picked) {
                                               studio.Do([&](DialogueDef& open) {
                                                 if (DialogueLine* said = place.Line(open))
                                                   said->speaker = ids[static_cast<size_t>(picked)];
                                               });
                                             }});
}

void DialogueFields::Follow(TextField& field, DialogueStudio& studio, const DialoguePlace& place,
                            const std::string& language) {
  const auto write = [&studio, place, language](std::string words) {
    const LocText* text = place.Text(studio.dialogue());
    if (!text || text->In(language) == words) return;
    studio.Type(place.Key(), [&](DialogueDef& open) { place.Text(open)->Set(language, words); });
  };
  field.limit = static_cast<int>(LongestText);
  field.changed.Listen(Action<const std::string&>(
      &studio, [write](const std::string& typed) { write(Text::IsBlank(typed) ? "" : typed); }));
  // If nobody typed here, it may show words that others have changed since.
  field.ended.Listen(Action<const std::string&>(&studio, [write, &field](const std::string& typed) {
    if (field.altered()) write(Text::Trim(typed));
  }));
}

TextField& DialogueFields::Words(Node& parent, DialogueStudio& studio, const DialoguePlace& place,
                                 const std::string& language, float height) {
  const DialogueDef& dialogue = studio.dialogue();
  const LocText* text = place.Text(dialogue);
  TextField& field =
      CreatorUI::Area(parent, "dialogues.line.words.placeholder", text ? text->In(language) : "", {}, height);
  Follow(field, studio, place, language);
  return text ? TranslationHint::Add(field, *text, language) : field;
}

void DialogueFields::Moods(Node& parent, DialogueStudio& studio, const DialoguePlace& place, int columns) {
  const DialogueDef& dialogue = studio.dialogue();
  const DialogueLine* line = place.Line(dialogue);
  FieldName(parent, "dialogues.line.mood");
  std::vector<std::string> keys;
  for (const std::string_view mood : DialogueWording::Moods) keys.push_back("dialogues.mood." + std::string(mood));
  const int chosen = CreatorLists::PlaceIn(DialogueWording::Moods, line ? std::string_view(line->mood) : "");
  CreatorUI::ChoiceGrid(parent, "Moods", {keys.begin(), keys.end()}, chosen, columns,
                        {&studio, [&studio, place](int picked) {
                           studio.Do([&](DialogueDef& open) {
                             if (DialogueLine* said = place.Line(open))
                               said->mood = DialogueWording::Moods[static_cast<size_t>(picked)];
                           });
                         }});
}

DropDown& DialogueFields::Choice(Node& parent, std::string_view key, const Options& words, std::string_view chosen,
                                 const Action<const std::string&>& pick, float width) {
  std::vector<std::string> names;
  for (const std::string_view word : words) names.push_back(QueltLoc::Get(std::string(key) + std::string(word)));
  return CreatorUI::Dropdown(
      parent, names, CreatorLists::PlaceIn(words, chosen),
      Action<int>([words, pick](int picked) { pick(std::string(words[static_cast<size_t>(picked)])); }), width);
}

}  // namespace Quelt::Creator
