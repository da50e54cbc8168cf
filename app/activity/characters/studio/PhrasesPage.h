#pragma once
#include "app/activity/characters/studio/CharacterStudio.h"
#include "app/activity/characters/studio/PhrasePlace.h"

namespace Quelt::Creator {

// The studio's page for the phrases of a character: they stand in groups at the left, and the ways to say the one that
// is chosen.
class PhrasesPage final : public CharacterPage {
 public:
  static constexpr size_t Most = 200, MostVariants = 12, LongestId = 40, LongestWords = 300, LongestGroup = 30;
  explicit PhrasesPage(CharacterStudio& studio);
  void Show() override { BuildPhrase(); }  // its gestures are chosen on another page
  void Rebuild() override;

  void Select(const std::string& phrase);
  void Add();
  static std::vector<std::string> Sets(const CharacterDef& character);  // the groups, in their order
  // The phrases that have words, but not all of them in this language.
  static std::vector<std::string> Missing(const CharacterDef& character, std::string_view language);

 private:
  struct Row {
    std::string phrase;
    Ref<Image> plate;
    Ref<Label> words;
    std::array<Ref<Label>, 2> missing{};  // by language: it says that words are still to come
  };
  const std::vector<CharacterPhrase>& phrases() const { return studio_->character().phrases; }
  const CharacterPhrase* Now() const;
  CharacterPhrase& In(CharacterDef& open) const;  // the chosen one
  bool IsOpen() const { return studio_->window().tab() == CharacterStudio::Phrases; }

  // ---- the list
  void BuildList();
  void AddRow(const CharacterPhrase& phrase);
  void ShowWords(const CharacterPhrase& phrase);
  void ShowChosen();  // where the list is longer than its place

  // ---- the chosen phrase
  void BuildPhrase();
  void FillPhrase();
  void BuildFields(Node& page, const CharacterPhrase& phrase);
  void BuildVariants();
  void BuildVariant(size_t variant);
  void AllowRemoving();

  void Rename();
  void Group(int picked, const std::vector<std::string>& sets);
  void Double();
  void Move(int by);
  Task<> Delete();
  void AddVariant();
  void RemoveVariant(size_t variant);
  void Say(size_t variant);
  void Record();
  size_t Writing() const;  // the way in which the cursor is, else the first

  Ref<CharacterStudio> studio_;
  Ref<Box> page_, variants_;
  std::vector<Row> rows_;
  std::vector<Ref<TextField>> fields_;  // of each variant
  std::vector<Ref<QueltButton>> removes_;
  std::string search_, shown_;  // shown: the phrase and the language of the page
};

}  // namespace Quelt::Creator
