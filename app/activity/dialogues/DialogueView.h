#pragma once
#include "app/activity/dialogues/DialogueRun.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// How a dialogue is drawn: the words that are said, and below them the replies or "Continue". Whatever changes does so
// in place: a button stays where it is while somebody presses it, and words that stand there aren't typed again.
class DialogueView final : public Object {
 public:
  struct Look {
    float width = 640;  // of what is inside
    float words = 22, reply = 18, rowHeight = 54;
    bool keys = false;  // numbers choose replies, Space continues
    bool tips = true;
  };
  // All may be one node, or stand apart.
  struct Places {
    Node &said, &replies, &buttons;
  };
  DialogueView(Places places, Look look);

  // `tools`: there are others, which need a row in any case.
  void Show(DialogueRun& run, bool subtitle, bool tools);
  void Tick(const DialogueRun& run);  // each frame: letters come, time runs out
  bool IsTyping() const;
  void TypeAll();
  Node& HeadOfFirst() const;    // the row at the top, with room for buttons at its end
  static bool HasToolsAbove();  // on phones, where that has no room for them
  bool IsSaying() const { return said_->active(); }
  bool IsOffering() const { return answers_->active(); }
  bool HasToolsAlone() const {
    return !IsSaying() && !IsOffering() && !continue_->node().active() && !skip_->node().active();
  }
  bool IsEmpty() const { return !IsSaying() && !IsOffering() && !foot_->active(); }

  Event<> Next;  // "Continue" or "Skip" was pressed

 private:
  struct Row {
    const DialogueReply* reply;
    Ref<::Button> button;
    Ref<::Label> words, note;
    Ref<Node> tick;
  };
  void BuildSaid(Node& parent);
  void FitSaid(bool asWideAsReplies);
  void BuildAnswers(Node& parent);
  void BuildButtons(Node& parent);
  void BuildReplies(DialogueRun& run);
  void AddReply(Node& parent, DialogueRun& run, const DialogueReply& reply, int number, float height);
  void ShowGroup(const DialogueRun& run);
  std::string KeysWords(size_t count) const;

  Look look_;
  Ref<Node> said_, saidHead_, answers_, answersHead_, replies_, foot_;
  Ref<::Label> who_, words_, title_, corner_;
  Ref<QueltButton> continue_, skip_;
  std::vector<Row> rows_;
  DialogueRun::Shown shown_;
  double typedFrom_ = 0;
  int letters_ = 0, offer_ = -1;
};

}  // namespace Quelt::Creator
