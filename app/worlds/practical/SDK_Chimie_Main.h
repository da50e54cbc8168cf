#pragma once
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

class SDK_Chimie_Protocol;

// The practical: a bench for one learner, who chooses a protocol or a tutorial and works through it. Whatever is chosen
// stands on the same bench; what stood there before goes.
class SDK_Chimie_Main final : public Component {
 public:
  static constexpr const char* Scene = "practical";
  static inline Only<SDK_Chimie_Main> Instance;

  static const std::vector<std::string>& Protocols();  // their names
  static const std::vector<std::string>& Tutorials();

  void StartProtocol(const std::string& nameProtocol);
  void StartTutorial(const std::string& nameTutorial);
  std::string NextTutorial() const;  // once this one is finished; empty: there is none
  void MenuPrincipal();              // clears the bench
  bool isTutoriel() const { return inTuto; }
  const std::string& running() const { return ProtocolRun; }  // empty: nothing

  void ResetPos() const;  // things and liquids, as they were when the last step was done

  void OnCreate() override;

 private:
  void Translate();
  Task<> Arrive();
  Routine OfferNext();
  void ToBench();
  Node& ClearBench();
  std::string ProtocolRun;
  bool inTuto = false;
  Ref<Node> bench_;
};
