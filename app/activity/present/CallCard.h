#pragma once
#include "app/activity/dialogues/DialogueVoice.h"
#include "app/activity/stage/PresentBlock.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// A phone call on the screen: it rings until the player answers, then the caller speaks. It hangs up by itself. A
// caller for whom nobody waits gives up after a while: what they have to say is over by then.
class CallCard final : public Object {
 public:
  CallCard(std::string_view caller, std::vector<NarrationLine> lines, bool givesUp);
  ~CallCard() override;
  Event<> Closed;
  void Answer();
  void Close();                                       // hangs up
  static std::string Letters(std::string_view name);  // "HP" for "Harbour-Master of Port"

 private:
  friend class CallPulse;
  void Ring();
  void AddFace();
  void AddLine();
  void AddLetters(Node& parent, float size, float high);
  Image& AddDisc(Node& parent, const char* name, Color colour, float size);
  void MoveToFoot() const;
  Task<> Talk();
  Task<> Say(NarrationLine line);
  void Move();
  bool IsAway() const;

  Own<CreatorModal> modal_;
  const std::string caller_;
  const std::vector<NarrationLine> lines_;
  Ref<SoundSource> ring_;
  Ref<Image> pulse_;
  Ref<Node> badge_;
  Ref<::Label> status_, words_;
  Own<DialogueSaying> saying_;
  double givesUpAt_;
  double answeredAt_ = -1;
  bool closing_ = false;
};

}  // namespace Quelt::Creator
