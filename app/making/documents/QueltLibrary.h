#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/room/RoomTool.h"

namespace Quelt::Creator {

// A kind of documents in the library window. It fills an empty page with its list, or with an editor.
class ILibrarySection : public Object {
 public:
  virtual std::string_view Id() const = 0;
  virtual std::string_view TitleKey() const = 0;
  virtual std::string_view Icon() const = 0;
  virtual int Count() const = 0;  // of the person's documents; -1 while they aren't read
  virtual void Build(Node& page) = 0;
  virtual bool InStudio() const { return false; }  // an editor needs the whole window
  virtual void AskNew() {}                         // what a new one shall be
  virtual void Opened() {}                         // the window was opened: look for news
  virtual void CloseStudio() {}                    // the editor that lies over the window
  virtual void Leaving() {}                        // the window closes, or the program ends
};

// The window in which a creator keeps what can be used in many spaces: quizzes, characters, documents. Each kind is a
// section at its left.
//
//   QueltLibrary::Register(Make<DocsSection>());
class QueltLibrary final : public Component {
 public:
  using Section = Own<ILibrarySection>;
  static void Register(Section section);  // one with the same id takes the place of the first
  static size_t Place(std::string_view id);
  static ILibrarySection* Find(std::string_view id);
  // Gives a section a tool of its own among those for makers, beside that of the whole library.
  // `number` says how many of them the open scene has.
  static void AddTool(const ILibrarySection& section, RoomTool::Group group, int order, std::function<int()> number);

  static void Open(std::string_view section = {});  // without one: where the creator left it
  static void OpenNew(std::string_view section);    // from a list that has none to choose yet
  static void Close();
  static void BackToRoom();  // also from an editor: one goes on there
  static void Refresh();     // builds the section that is shown anew
  static bool IsOpen();
  static bool IsOpenOn(std::string_view section);
  static inline PerRun<Event<>> Closed;

  static void CloseGap(Node& head);  // at the end of an editor's head: keeps clear of the window's close button
  static void Boot();
  void OnDestroy() override;

 private:
  void Show(std::string_view section);
  void BuildWindow();
  void FillNavigation();
  void FillPage();
  void SetHeadAside(bool aside);

  Own<CreatorModal> modal_;
  Ref<Box> navigation_, page_;
  std::string current_;
};

}  // namespace Quelt::Creator
