#pragma once
#include "app/space/nodes/ElementText.h"
#include "app/worlds/practical/Etape.h"
#include "engine/scene/Node.h"

class SDK_Chimie_Wobble;

// A pipette. With a tip on it, it draws the volume that is set from what the tip is dipped into, and gives it to the
// next vessel. The protocol decides whether the liquid moves.
class SDK_Chimie_PipetteAction final : public Component {
 public:
  std::string ColorPipette;  // says its range: "Gris", "Jaune" or "Bleu"
  Ref<ElementText> scale;    // shows the volume that is set
  Ref<Node> aims;            // without a headset: what was clicked on, and nothing that it passes on the way there
  Event<Node&> Touched;      // the tip has met something, and that was dealt with

  struct Range {
    float least, most, fine;  // microlitres; `fine` is the step with which it is set
    float round;              // at multiples of this it rests, so that one can stop there
  };
  static const Range& RangeOf(std::string_view colour);

  float Capacity() const { return capacity_; }
  std::string Shown() const;  // the same with its unit
  void SetCapacity(float microlitres);
  // While a stick or a button is held that way: -1 to 1. Slightly is one step now and then, fully is quick.
  void Change(float value);

  bool Has_Embout() const { return bool(embout_); }
  Node* Get_Embout() const { return embout_.Get(); }
  void Set_Embout(Node& tip);
  void Remove_Embout();
  Vector3 TipEnd() const;  // in the world

  float ulAmount() const;
  bool HasLiquide() const { return ulAmount() > 0; }
  std::string Get_name() const;
  bool applyRemove();                               // from the vessel in which it is
  bool applyAjoute(const infoTp::Etape& expected);  // to that vessel
  void saveLiquide();                               // what is in the tip
  void ResetLiquide();                              // the same again, in a new tip if that one is gone

  void OnStart() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  SDK_Chimie_Wobble* Inside() const;
  Node* UnderTip() const;
  void Meet(Node& thing);
  void Colliderinteverre(Node& vessel);
  void ColliderPoubelle();
  void ReadStick();

  float capacity_ = 0, part_ = 0;  // part: of a microlitre, while it runs quickly
  double pauseUntil_ = 0, nextStep_ = 0;
  struct {
    float amount = 0;
    std::string name;
    Color color;
  } saved_;
  Ref<Node> embout_, in_;  // in: what the tip is still in, and has dealt with
  Ref<SDK_Chimie_Wobble> potentialWobble_;
};
