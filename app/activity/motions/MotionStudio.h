#pragma once
#include "app/activity/motions/MotionDef.h"
#include "app/making/documents/OpenDocument.h"

namespace Quelt::Creator {

class QueltMotionPreview;

// The window in which somebody adjusts a motion of their own: trims, slows and mirrors it, while a person beside the
// fields shows it. What one changes is kept by itself, and can be taken back.
class MotionStudio final : public Object {
 public:
  static Own<MotionStudio> Open(MotionDef motion);
  static QueltMotionPreview& AddPerson(Node& stage, Vector2 size);  // whom one can turn around
  static ::Label& Fact(Node& parent, std::string_view key, const std::string& value);
  static std::string Seconds(float seconds);
  Event<> Closed;
  void Close();

  using Document = OpenDocument<MotionDef>;
  Document& document() const { return *document_; }

 private:
  void BuildWindow();
  void Fill();
  void Build();
  void AddFacts(Node& page);
  Task<> AddUses(Ref<Node> list, std::string id);
  template <class F>
  void Do(F change);
  void OnForm(bool settled);
  void ShowName();
  void ShowLength();
  void Play();

  Own<Studio> window_;
  Own<Document> document_;
  Ref<QueltMotionPreview> preview_;
  Ref<Box> page_;
  Ref<::Label> length_;
  bool seated_ = false;
};

}  // namespace Quelt::Creator
