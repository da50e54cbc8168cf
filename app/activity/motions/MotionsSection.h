#pragma once
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/making/documents/LibraryBrowser.h"
#include "app/making/documents/QueltLibrary.h"

namespace Quelt::Creator {

class MotionUpload;

// The motions in the library window. Somebody shows the one that is open; a person's own can be trimmed, slowed down
// and mirrored, and one that comes with the program becomes their own first. What is changed is kept by itself.
class MotionsSection final : public ILibrarySection {
 public:
  static constexpr float SaveAfter = 1;  // seconds without a further change

  std::string_view Id() const override { return MotionDef::Kind; }
  std::string_view TitleKey() const override { return "motions.title"; }
  std::string_view Icon() const override { return "directions_run"; }
  int Count() const override;
  void Build(Node& page) override;
  void Opened() override { QueltAnimations::Library().LoadMine(true).Forget(); }
  void Leaving() override { SaveNow().Forget(); }

  void Open(const std::string& id);                              // as the list has it: "anim:wave", or a document
  static MotionDef CopyOf(const QueltAnimations::Entry& entry);  // with a name of its own
  void StartUpload();                                            // of motions in a file
  MotionUpload* upload() const { return upload_.Get(); }
  ~MotionsSection() override;
  static void Boot();

 private:
  void OnUploaded(const std::vector<std::string>& made);
  void List(Node& page);
  void OnMine();
  std::vector<LibraryBrowser::Item> Items() const;
  Box& Card(Node& place, const std::string& id) const;
  Task<> Copy(std::string id);
  Task<bool> Erase(std::string id);
  Task<> DeleteOpen();

  void Details(Node& page);
  Task<> Uses(Ref<Node> list, std::string id);
  static void Fact(Node& parent, std::string_view key, const std::string& value);
  void Back();
  void Changed(bool settled);
  Task<> SaveSoon();
  Task<> SaveNow();

  std::string open_;
  std::optional<MotionDef> editing_;  // of the person's own
  bool dirty_ = false;
  int changes_ = 0;
  Own<LibraryBrowser> browser_;
  Own<MotionUpload> upload_;  // while one brings motions from a file
  Ref<QueltMotionPreview> preview_;
};

}  // namespace Quelt::Creator
