#pragma once
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/studio/CharacterStage.h"
#include "app/making/documents/OpenDocument.h"

namespace Quelt::Creator {

class VoiceHost;

// A tab of the studio. It is built when it is first looked at, and stays as one left it.
class CharacterPage : public Object {
 public:
  virtual void Show() {}       // its tab is opened
  virtual void Rebuild() = 0;  // anything may have changed
  virtual void OnBody() {}     // a body stands on the stage
};

// The window in which somebody makes a character: its body, motions, phrases and behaviour, with the character itself
// beside them. What one changes is kept by itself, and can be taken back.
class CharacterStudio final : public Object {
 public:
  static constexpr const char *Body = "body", *Motions = "animations", *Phrases = "phrases", *Behaviour = "behaviour";
  static constexpr std::array<std::string_view, 2> Languages{"en", "fr"};  // that phrases are written in
  static constexpr size_t LongestName = 80;
  static constexpr float PageWidth = 780;  // of each tab but the phrases, which have a list beside them

  static Own<CharacterStudio> Open(CharacterDef character);
  // Changes the character that a studio has, or had, open: there or in the library. For what was on its way. Its id may
  // have become another one meanwhile, that of a copy.
  using Shared = std::shared_ptr<const CharacterDef>;
  static Task<> Change(Ref<CharacterStudio> studio, Shared open, std::function<void(CharacterDef&)> change);
  void ForgetPicture() { look_.clear(); }  // it could not be stored: the next change, or closing, takes another
  ~CharacterStudio() override;
  Event<> Closed;
  void Close();

  using Document = OpenDocument<CharacterDef>;
  Document& document() const { return *document_; }
  const CharacterDef& character() const { return document_->now(); }
  Studio& window() const { return *window_; }
  CharacterStage& stage() const { return *stage_; }
  VoiceHost& voices() const { return *voices_; }
  const std::string& language() const { return language_; }  // of the phrases that one writes

  void SetLanguage(const std::string& code);
  void Check();  // what is still to do
  CharacterPage* page(std::string_view tab) const;

 private:
  void BuildWindow();
  void BuildTabs();
  void OpenPage(const std::string& tab);
  void OnChanged();
  void OnReplaced();
  void OnBody();
  void ShowName();
  void Rename(const std::string& name);
  Task<> CheckSoon();
  Task<> PictureSoon();
  void KeepPicture();
  std::string Look() const;
  std::vector<QueltContextMenu::Item> More();

  Own<Studio> window_;
  Own<Document> document_;
  Own<CharacterStage> stage_;
  Own<VoiceHost> voices_;
  std::map<std::string, Own<CharacterPage>, std::less<>> pages_;
  std::string language_, look_;  // look: what the last picture shows
  int changes_ = 0, looks_ = 0;
};

}  // namespace Quelt::Creator
