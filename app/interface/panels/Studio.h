#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// The window in which one makes a document or leads a session, the same for all: a bar, a list at the left, the stage,
// and details at the right. Features fill its areas; it says where they stand, and what slides away in small windows.
//
//   studio_ = Studio::Make("QueltQuizStudio", {.backKey = "quizzes.title"});
//   studio_->AddTab("questions", "list", "quiz.questions", {this, &QuizStudio::ShowQuestions});
//   studio_->Let(Studio::Undo, {this, &QuizStudio::Undo}, [this] { return history_.CanUndo(); });
//   studio_->Closing.Listen(this, &QuizStudio::Close);
//   studio_->Show(true);
class Studio final : public Object {
 public:
  struct Setup {
    std::string_view backKey;          // the library that one came from; without it no arrow
    bool list = true, details = true;  // the columns there are
    bool strip = false;                // figures and buttons below the bar
    float detailsWidth = 340;          // 440 for bodies and things
  };
  static Own<Studio> Make(std::string name, const Setup& setup);
  ~Studio() override;
  void Show(bool on);
  bool IsShown() const { return window_ && window_->IsShown(); }
  Event<> Closing;  // asked for, by the cross or the arrow: whoever hears it hides it or lets it go
  // Which of the two, while that is told. The arrow leads to the list that one came from, the cross to where one was
  // before that.
  static inline PerRun<bool> ByCross;
  Event<> Dropped;  // Escape: nothing is chosen any more

  // ---- the bar
  // Without `renamed` there is no pencil.
  void SetName(std::string_view name, Action<const std::string&> renamed = {}, int longest = 80);
  // What its pencil does, for makers' pages that aren't windows of their own. An empty or unchanged name is no answer.
  static void AskName(const std::string& now, int longest, Action<const std::string&> renamed);
  enum SavedMark : uint8_t { Saved, Saving, KeptHere, NowACopy, NotSaved };
  void SetSaved(SavedMark mark, Action<> again = {});  // `again`: what a click on "Not saved" does
  struct ToDo {
    std::string words;
    Action<> show;            // leads there
    bool isOptional = false;  // listed, but not counted: it works without, as a text in a second language
    size_t count = 1;         // of what the words tell of: "2 steps lead nowhere"
  };
  void SetToDo(std::vector<ToDo> checks);
  void AddTab(std::string id, std::string_view icon, std::string_view key, Action<> open);
  void OpenTab(std::string_view id);
  const std::string& tab() const { return tab_; }
  struct Language {
    std::string code;
    bool missing = false;  // texts
  };
  void SetLanguages(const std::vector<Language>& all, std::string_view chosen, Action<const std::string&> choose);
  void SetMore(CreatorUI::MenuItems items);

  // What people can do here, by a key and, for the first four, by a button of the bar. While one types, the keys belong
  // to the text.
  enum Deed : uint8_t { Undo, Redo, Preview, Start, Add, Up, Down, Double, Remove, Record, Deeds };
  void Let(Deed deed, Action<> press, std::function<bool()> usable = {});

  // ---- its areas
  Box& bar() const { return *bar_; }
  Box& strip() const { return *strip_; }        // a row
  Box& list() const { return *list_; }          // a column that scrolls, below the search
  void ShowList(bool on);                       // a map needs its room
  Box& listFoot() const { return *listFoot_; }  // stays in sight: for the button that adds something
  TextField& search() const { return *search_; }
  Box& stage() const { return *stage_; }  // empty; grows with the window
  // A column in the middle of the stage that scrolls: 720 for forms. Tabs that stay as one left them have one each, and
  // show one at a time.
  Box& Page(float width, std::string name = "Page");
  void ShowPage(std::string_view name);
  Box& details() const { return *details_; }  // a column that scrolls
  Box& detailsFoot() const { return *detailsFoot_; }
  Box& Portrait();  // all of the details' column, for a body or a thing that one makes
  // Names the thing that the details are about. In a small window they come with it, and go when nothing is chosen.
  void Choose(std::string_view icon, std::string_view words, Action<> remove = {});
  void ChooseNothing();

 private:
  friend class StudioFrame;
  void BuildBar(const Setup& setup);
  void BuildList();
  void BuildDetails();
  void Rename();
  void Escape();
  void Fit();  // to the window
  void FitBar();
  void Work();  // each frame
  void ReadKeys();
  void FocusNextColumn();
  void ShowSaved(SavedMark mark);
  void OpenToDo();

  struct Tab {
    std::string id;
    Ref<QueltButton> button;
    Action<> open;
  };
  struct Offer {
    Action<> press;
    std::function<bool()> usable;
    Ref<QueltButton> button;
  };
  Setup setup_;
  Own<CreatorModal> window_;
  Ref<Box> bar_, tabs_, languages_, strip_, list_, listFoot_, listPanel_, stage_, details_, detailsFoot_, detailsPanel_,
      detailsHead_;
  Ref<Label> name_;
  Ref<QueltButton> pencil_, lists_;
  Ref<class StudioChip> saved_, toDo_;
  Ref<Node> left_, right_;  // the ends of the bar
  Ref<TextField> search_;
  std::vector<Tab> allTabs_;
  std::vector<ToDo> checks_;
  std::array<Offer, Deeds> offers_;
  std::string tab_;
  Action<> again_;
  Action<const std::string&> renamed_;
  int longestName_ = 0;
  double savingSince_ = 0;  // 0: the mark says it already, or nothing is on its way
  SavedMark savedMark_ = Saved;
  bool chosen_ = false, listOpen_ = false, listShown_ = true, portrait_ = false;
  float width_ = 0;
};

}  // namespace Quelt::Creator
