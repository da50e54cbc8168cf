#pragma once
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/making/documents/LibraryBrowser.h"
#include "app/making/documents/QueltLibrary.h"

namespace Quelt::Creator {

// The motions in the library window. Somebody shows the one that is open; a person's own can be trimmed, slowed down
// and mirrored, and one that comes with the program becomes their own first. What is changed is kept by itself.
class MotionsSection final : public ILibrarySection {
 public:
  static constexpr float SaveAfter = 1;  // seconds without a further change
  static constexpr size_t LongestName = 80;

  std::string_view Id() const override { return MotionDef::Kind; }
  std::string_view TitleKey() const override { return "motions.title"; }
  std::string_view Icon() const override { return "directions_run"; }
  int Count() const override;
  void Build(Node& page) override;
  void Opened() override { QueltAnimations::Library().LoadMine(true).Forget(); }
  void Leaving() override { SaveNow().Forget(); }

  void Open(const std::string& id);                              // as the list has it: "anim:wave", or a document
  static MotionDef CopyOf(const QueltAnimations::Entry& entry);  // with a name of its own
  static void Boot();

 private:
  void List(Node& page);
  void OnMine();
  std::vector<LibraryBrowser::Item> Items() const;
  Box& Card(Node& place, const std::string& id) const;
  Task<> Copy(std::string id);
  Task<bool> Erase(std::string id);
  Task<> DeleteOpen();

  void Details(Node& page);
  void Settings(Node& column);
  Task<> Uses(Ref<Node> list, std::string id);
  static void Fact(Node& parent, std::string_view key, const std::string& value);
  void Back();
  void Changed();
  Task<> SaveSoon();
  Task<> SaveNow();

  std::string open_;
  std::optional<MotionDef> editing_;  // of the person's own
  bool dirty_ = false;
  int changes_ = 0;
  Own<LibraryBrowser> browser_;
  Ref<QueltMotionPreview> preview_;
};

}  // namespace Quelt::Creator
