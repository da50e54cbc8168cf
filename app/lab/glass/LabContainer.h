#pragma once
#include "app/lab/card/ILabContents.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/glass/LabVessel.h"
#include "engine/scene/Listed.h"

namespace Quelt::Interactables {

// A glass of the laboratory with what is in it: a test tube, a beaker, a dropper bottle. All devices show the same mix,
// which is a state of the lab object. Whatever people or scripts do with it is a deed, see GlassDeeds; the events are
// raised on the device of who did it, once it is decided.
class LabContainer final : public Listed<LabContainer>, public ILabPart, public ILabReadout, public ILabContents {
 public:
  enum class As : uint8_t { Player, Script };  // scripts need neither goggles nor leave
  using Player = LabObject::Player;

  static inline PerRun<Event<LabContainer&, const std::string&, double, Player>> Reacted;  // which, how many units
  static inline PerRun<Event<LabContainer&, Player>> ContentChanged, Overflowed;
  static inline PerRun<Event<LabContainer&, LabContainer&, double, Player>> Poured;  // from, into, mL

  LabObject& Lab() const { return *node().Get<LabObject>(); }
  const LabMix& Mix() const { return mix_; }
  const LabVessel& vessel() const { return vessel_; }
  Event<> MixChanged;  // here or elsewhere
  // What the deed has changed of which `ContentChanged` tells. What others do meanwhile has no part in it.
  struct Step {
    double mlBefore = 0, ml = 0;
    float phBefore = 7, ph = 7;
    FIELDS(mlBefore, ml, phBefore, ph)
  };
  Step lastStep;
  static Step StepBetween(const LabMix& before, const LabMix& after);
  // A reaction as the log of the session has it.
  static Json Noted(const std::string& reaction, double units, float ph, float tempC);
  double Volume() const { return mix_->Volume(); }
  float Ph() const;
  float Temperature() const { return mix_->temp; }
  Color Colour() const;
  bool Contains(std::string_view substance) const { return mix_->Contains(substance); }
  double AmountOf(std::string_view substance) const { return mix_->Amount(substance); }
  std::string VolumeWords() const;
  bool Receives() const;
  bool HeatProof() const;
  bool ParticipantMayAdd() const;              // whoever plays here
  bool HasThermometer = false;                 // its tip is inside
  static bool IsSecret(const LabObject& lab);  // learners are to find out what is in it

  // ---- what one does with it. False, or nothing: it can't be, and whoever plays here has been told why
  bool Add(const std::string& substance, double ml, As who = As::Player);
  double PourInto(LabContainer& into, double ml, As who = As::Player);  // how much will go over, as far as one can see
  double DropInto(LabContainer& into, int drops);
  void Spill(double ml);
  void Shake();
  void Empty(As who = As::Player);
  void Fill(const std::string& substance, double ml);  // scripts: whatever was in it is gone
  void SetTemperature(float degrees);                  // scripts

  // ---- on the device that decides
  // A step towards a temperature; `rate` is the share of the way in a second, for 1 mL. True: it boils.
  bool Heat(float toward, float rate, float seconds);
  void Crack();
  // For deeds: the newest contents, with the warmth that the room hasn't been told of yet.
  static LabMix TakeOver(LabObject& lab);
  static LabMix MixOf(const LabObject& lab);     // as the room has it
  static LabMix SetupMix(const LabObject& lab);  // as its makers have it
  // Gas from another glass, in mmol. What it has set off.
  static std::vector<LabChem::Happened> LeadIn(LabObject& lab, const ByName<double>& gas);

  // ---- places in the world
  Vector3 SurfacePoint() const;
  Vector3 Mouth() const;
  bool Inside(Vector3 point) const;
  bool UnderOpening(Vector3 point, float reach) const;  // or up to so many metres above the rim
  // The glass into which something falls from there, the highest if there are several; or none.
  static LabContainer* Below(Vector3 point, const LabContainer* except, float reach);
  Vector3 HoseEnd(Vector3 from) const;  // where a hose from there ends in it

  static void OnSubstancesChanged();  // what stands for something else now, or for something at all
  void OnLab(LabObject& lab, const LabChange& change) override;
  void Readouts(std::vector<Reading>& into) override;
  std::string ContentsWords() const override;
  std::vector<std::string> HazardCodes() const override;

 private:
  Vector3 Local(Vector3 point) const;
  void Store();

  Live<LabMix> mix_;
  LabVessel vessel_;
  struct Warming {
    float told = LabMix::Room;  // °C, as the room knows it
    double boiledOff = 0;       // mL
    bool known = false;         // its first contents are there
  };
  Live<Warming> warming_;
};

}  // namespace Quelt::Interactables
