/*
 * Runs the window in which one character is edited and connects its document, stage, pages and
 * voices. An edit goes into the document, whose Changed event updates the stage at once and, after
 * a pause, the list of things to do and the picture; Replaced rebuilds every open page instead.
 * The pauses use counters, so that only the last of several quick changes acts. Work that may
 * outlast the window holds the shared character and ends in Change, which also reaches a character
 * that is no longer open.
 */
#include "app/activity/characters/studio/CharacterStudio.h"

#include "app/activity/characters/studio/BehaviourPage.h"
#include "app/activity/characters/studio/BodyPage.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/characters/studio/MotionsPage.h"
#include "app/activity/characters/studio/PhrasesPage.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltToasts;
using UI::ToastKind;

namespace {

QueltCharacters::Store& Library() { return QueltCharacters::Library(); }

// Often ends after the window has closed, since Close starts it too. The shared character supplies
// the id in that case.
Task<> StorePicture(Ref<CharacterStudio> studio, CharacterStudio::Shared open, std::string png) {
  const QueltLibraryFiles::Stored stored =
      co_await QueltLibraryFiles::StorePicture("character_" + open->id + ".png", png, "quelt/characters");
  if (!stored) {
    if (studio) studio->ForgetPicture();
    co_return;
  }
  const std::string link = TextOf(*stored, "fichier");
  // Kept under its link before the character points to it.
  CreatorPictures::Keep(link, png);
  co_await CharacterStudio::Change(studio, open, [link, file = IntOf(*stored, "id")](CharacterDef& character) {
    character.thumb = link;
    character.thumbId = file;
  });
}

Own<VoiceHost> VoicesOf(CharacterStudio& studio) {
  const Ref<CharacterStudio> open(studio);
  const std::shared_ptr<CharacterDef> last = studio.document().shared();  // stays as the studio left it
  VoiceHost::Setup setup = VoicePlaces::In<PhrasePlace>(last);
  // The place is looked up again in the character being changed, and a phrase that has been
  // deleted meanwhile gives null and is left out. Whether the studio is open is asked at each
  // call, as a voice may be finished after closing.
  setup.change = [open, last](const std::string& place, const VoiceHost::Change& change) {
    const auto put = [place, change](CharacterDef& changed) {
      if (PhraseVariant* said = PhrasePlace::Parse(place).Voice(changed)) change(*said);
    };
    if (open)
      open->document().Do(put);
    else
      CharacterStudio::Change(nullptr, last, put).Forget();
  };
  setup.stem = [last] { return last->Name(); };
  return Make<VoiceHost>(std::move(setup));
}

}  // namespace

Own<CharacterStudio> CharacterStudio::Open(CharacterDef character) {
  auto studio = Make<CharacterStudio>();
  // The order matters: the window step makes the document and the stage, the document must be open
  // before anything reads the character, and the voices must exist before the first tab opens,
  // because OpenPage uses them.
  studio->BuildWindow();
  studio->document_->Open(std::move(character));
  // A character with a picture counts as pictured the way it looks now. Without one the look is
  // empty, which never equals Look(), so the first body that stands gets photographed.
  studio->look_ = studio->character().thumb.empty() ? "" : studio->Look();
  studio->voices_ = VoicesOf(*studio);
  studio->stage_->Show(studio->character());
  studio->ShowName();
  studio->Check();
  studio->window_->Show(true);
  studio->window_->OpenTab(Body);
  return studio;
}

CharacterStudio::~CharacterStudio() {
  // Open sets the voices only after making the studio, so they can still be null here.
  if (voices_) voices_->Cancel();
}

// For changes that arrive by themselves, such as a stored picture. With an open studio it amends
// the document; without one it changes the kept character by its id.
Task<> CharacterStudio::Change(Ref<CharacterStudio> studio, Shared open, std::function<void(CharacterDef&)> change) {
  if (studio)
    studio->document().Amend(change);
  else
    co_await Document::ChangeKept(Library(), open->id, std::move(change));
}

void CharacterStudio::BuildWindow() {
  window_ = Studio::Make("QueltCharacterStudio", {.backKey = "characters.library.title", .detailsWidth = 440});
  window_->Closing.Listen(this, &CharacterStudio::Close);
  document_ = Make<Document>(Library(), *window_, "characters.");
  document_->Changed.Listen(this, &CharacterStudio::OnChanged);
  document_->Replaced.Listen(this, &CharacterStudio::OnReplaced);
  stage_ = Make<CharacterStage>(window_->Portrait().node());
  stage_->Ready.Listen(this, &CharacterStudio::OnBody);
  stage_->Failed.Listen(this, [] { QueltToasts::ShowKey("characters.body.notHuman", ToastKind::Error); });
  language_ = QueltLoc::Language();
  // The interface may be in a language that characters don't have; the first of theirs is used
  // then.
  if (std::ranges::find(Languages, language_) == Languages.end()) language_ = Languages.front();
  BuildTabs();
  window_->SetMore([this] { return More(); });
}

void CharacterStudio::BuildTabs() {
  constexpr std::pair<const char*, const char*> Tabs[] = {
      {Body, "person"}, {Motions, "directions_run"}, {Phrases, "forum"}, {Behaviour, "psychology"}};
  for (const auto& [tab, icon] : Tabs)
    window_->AddTab(tab, icon, "characters.tab." + std::string(tab), {this, [this, tab] { OpenPage(tab); }});
}

// Null for a tab that hasn't been opened, because pages are made on their first opening.
CharacterPage* CharacterStudio::page(std::string_view tab) const {
  const auto known = pages_.find(tab);
  return known == pages_.end() ? nullptr : known->second.Get();
}

void CharacterStudio::OpenPage(const std::string& tab) {
  if (tab != Phrases) voices_->StopRecording();  // nobody would see that the microphone is still open
  Own<CharacterPage>& page = pages_[tab];
  if (!page) {
    if (tab == Motions)
      page = Make<MotionsPage>(*this);
    else if (tab == Phrases)
      page = Make<PhrasesPage>(*this);
    else if (tab == Behaviour)
      page = Make<BehaviourPage>(*this);
    else
      page = Make<BodyPage>(*this);
  }
  window_->ShowList(tab == Phrases);
  window_->ShowPage(tab);
  page->Show();
  // Check depends on the tab: it shows the languages only beside the phrases.
  Check();
}

void CharacterStudio::Close() {
  voices_->StopRecording();
  // A look that differs is photographed now, because the pause in PictureSoon would end after the
  // window has closed. Closed comes last, after everything that still uses the members.
  if (!document_->gone() && Look() != look_) KeepPicture();
  document_->Save().Forget();
  window_->Show(false);
  Closed();
}

// ---- it has changed

void CharacterStudio::OnChanged() {
  stage_->Show(character());
  CheckSoon().Forget();
  // Only another model or height needs a new picture; a new name or phrase doesn't.
  if (Look() != look_) PictureSoon().Forget();
}

void CharacterStudio::OnReplaced() {
  // The cleared look makes the next comparison in OnChanged, OnBody or Close find a difference.
  if (character().thumb.empty()) look_.clear();  // back to before its first picture: it needs another
  stage_->Show(character());
  ShowName();
  Check();
  for (const auto& [tab, page] : pages_) page->Rebuild();
}

void CharacterStudio::OnBody() {
  for (const auto& [tab, page] : pages_) page->OnBody();
  if (Look() != look_) PictureSoon().Forget();
}

void CharacterStudio::ShowName() {
  window_->SetName(character().Name(), {this, [this](const std::string& typed) {
                                          Rename(typed);
                                          if (CharacterPage* shown = page(Behaviour)) shown->Rebuild();
                                        }});
}

void CharacterStudio::Rename(const std::string& name) {
  // The name goes into the language of the interface, not the one chosen for the phrases. ShowName
  // then puts the stored name into the bar, which may be shorter than what was typed.
  document_->Type("name",
                  [&](CharacterDef& open) { open.name.Set(QueltLoc::Language(), Text::Cut(name, LongestName)); });
  ShowName();
}

void CharacterStudio::SetLanguage(const std::string& code) {
  if (std::exchange(language_, code) == code) return;
  // Ends the typing in the former language, so that it doesn't run on into the next one.
  document_->EndTyping();
  Check();
  if (CharacterPage* phrases = page(Phrases)) phrases->Rebuild();
}

// ---- what is still to do

Task<> CharacterStudio::CheckSoon() {
  constexpr float After = 0.3f;  // seconds
  // Three changes within 0.3 seconds get 1, 2 and 3; after the pause only the third still matches,
  // so there is one check.
  const int change = ++changes_;
  co_await RealSeconds(After);
  if (!Ended() && change == changes_) Check();
}

void CharacterStudio::Check() {
  // Counts as a change as well, so a check made directly makes those still waiting needless.
  ++changes_;
  std::vector<Studio::Language> languages;
  std::vector<Studio::ToDo> open;
  for (const std::string_view language : Languages) {
    const std::string code(language);
    const std::vector<std::string> missing = PhrasesPage::Missing(character(), code);
    // Each language is listed with a flag for missing words, but only those with gaps become a
    // thing to do.
    languages.push_back({code, !missing.empty()});
    if (missing.empty()) continue;
    const std::string words = QueltLoc::Plural("characters.check.words", static_cast<int>(missing.size()),
                                               {missing.size(), QueltLoc::Get("characters.lang." + code)});
    open.push_back({words,
                    {this,
                     [this, code, phrase = missing.front()] {
                       SetLanguage(code);
                       // Opening the tab makes the page if it wasn't there yet. Only after that
                       // can page(Phrases) be used without a test for null.
                       window_->OpenTab(Phrases);
                       static_cast<PhrasesPage*>(page(Phrases))->Select(phrase);
                     }},
                    true});
  }
  window_->SetToDo(std::move(open));
  if (window_->tab() != Phrases) languages.clear();
  window_->SetLanguages(languages, language_, {this, &CharacterStudio::SetLanguage});
}

// ---- its picture

std::string CharacterStudio::Look() const {
  // The model and the height, such as "bear.glb 1.750000", are what decides whether the picture is
  // out of date.
  const CharacterBody& body = character().body;
  return body.File() + " " + std::to_string(body.heightM);
}

Task<> CharacterStudio::PictureSoon() {
  // Works like the counter in CheckSoon: moving the height slider for a while leads to one picture
  // after the last step.
  const int look = ++looks_;
  co_await RealSeconds(Document::SaveAfter);
  if (!Ended() && look == looks_) KeepPicture();
}

void CharacterStudio::KeepPicture() {
  std::string png = stage_->Photograph();
  // Without a body look_ keeps its old value, so the difference remains and a later event tries
  // again.
  if (png.empty()) return;
  // Noted before the upload is done, or a change in the meantime would photograph the same look
  // twice.
  look_ = Look();
  StorePicture(this, document_->shared(), std::move(png)).Forget();
}

// ---- the rest of the bar

std::vector<QueltContextMenu::Item> CharacterStudio::More() {
  using Item = QueltContextMenu::Item;
  return {Item::Keyed("list.duplicate", "library_add",
                      Action<>([] { CharactersSection::Current().DuplicateOpen().Forget(); })),
          Item::Line(),
          Item::Keyed("common.delete", "delete", Action<>([] { CharactersSection::Current().DeleteOpen().Forget(); }),
                      true)};
}

}  // namespace Quelt::Creator
