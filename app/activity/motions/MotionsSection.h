#pragma once
#include "app/activity/motions/MotionStudio.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/making/documents/StudioSection.h"

namespace Quelt::Creator {

class MotionUpload;

// The motions in the library window. One that comes with the program is shown there, and becomes somebody's own before
// they adjust it.
class MotionsSection final : public StudioSection<MotionsSection, MotionDef, MotionStudio> {
 public:
  MotionsSection();
  ~MotionsSection() override;
  std::string_view Icon() const override { return "directions_run"; }
  int Count() const override;
  void Opened() override;
  void Build(Node& page) override;

  using StudioSection::Open;
  void Open(const std::string& id);                              // as the list has it: "anim:wave", or a document
  static MotionDef CopyOf(const QueltAnimations::Entry& entry);  // with a name of its own
  void StartUpload();                                            // of motions in a file
  MotionUpload* upload() const { return upload_.Get(); }

 private:
  Store& store() const override { return QueltAnimations::Library(); }
  Task<Made> Copy(MotionDef motion) override;
  Box& Card(Node& place, const MotionDef& motion) const override;
  void Complete(LibraryBrowser::Setup& setup) override;
  void AskNew() override { StartUpload(); }
  Task<bool> Erase(std::string id) override;
  bool ShowsList() const override { return !upload_ && shown_.empty(); }

  std::vector<LibraryBrowser::Item> Items() const;
  Box& CardOf(Node& place, const QueltAnimations::Entry& entry) const;
  void OnUploaded(const std::vector<std::string>& made);
  void ShowBuiltIn(Node& page, const QueltAnimations::Entry& entry);
  Task<> Adjust(QueltAnimations::Entry entry, Ref<QueltButton> button);
  void Back();

  std::string shown_;         // one that comes with the program
  Own<MotionUpload> upload_;  // while one brings motions from a file
  std::string uploader_;      // who does
};

}  // namespace Quelt::Creator
