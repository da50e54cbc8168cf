#pragma once
#include <map>
#include <string>
#include <vector>

#include "app/worlds/practical/Etape.h"
#include "engine/scene/Node.h"

// The thermocycler: heats and cools the tubes in it by a programme. One chooses a programme on its small screen, reads
// what it does, and starts it. Until it has run, its lid stays shut.
class SDK_Chimie_Thermocycleur final : public Component {
 public:
  enum EtatThermo : int32_t { SelectionEtape, DescriptionEtape, ValidationEtape };
  static constexpr double Runs = 4;  // seconds
  static constexpr float OpenLid = 90, ShutLid = 5;
  Ref<Node> lid;
  Event<> Changed;  // what its screen shows

  // A line "Programme:NAME:" begins each; the lines below describe it. Read again, it stays at the chosen one.
  void ReadProgrammes(std::string_view text);
  void IncrementeSelect() { Move(1); }
  void DecrementeSelect() { Move(-1); }
  void IncrementeEtape();
  void DecrementeEtape();
  void ActivateThermo();

  EtatThermo EtatActuel() const { return state_; }
  bool activate() const { return running_; }
  float Done() const;  // the share of the programme that has run
  // The words on the screen, as far as `fits` lets them.
  std::string Screen(const std::function<bool(const std::string&)>& fits) const;
  std::vector<Node*> DansLeThermo() const;           // tubes and columns
  void melangeInThermo(const infoTp::Etape& etape);  // they become what that step says

  void OnFrame() override;

 private:
  struct Programme {
    std::string name;
    std::vector<std::string> lines;
  };
  void Move(int by);
  void Shut(bool shut);
  void SendEventThermoProtocol();
  std::vector<Programme> programmes_;
  EtatThermo state_ = SelectionEtape;
  int chosen_ = 0, line_ = 0;
  bool running_ = false, showsReady_ = false;  // the latter from a start until the next button
  double endsAt_ = 0;
  float angle_ = OpenLid;
};
