#pragma once
#include "app/worlds/practical/ProtocolFile.h"
#include "base/Only.h"
#include "engine/scene/Node.h"

class ProtocolBoard;
class SDK_Chimie_BecBusen;

// The protocol that the learner works through. Instruments report what was just done; what fits the next step is ticked
// on the board, anything else shows that step's warning. Everything on the bench stands below its node.
class SDK_Chimie_Protocol : public Component {
 public:
  static inline Only<SDK_Chimie_Protocol> Current;
  Ref<SDK_Chimie_BecBusen> BecBusen;
  Ref<ProtocolBoard> board;
  Event<> Advanced;  // a step is done

  void Run(ProtocolFile protocol);
  void Translate(const ProtocolFile& other);  // the same protocol in another language
  // True: it was accepted. `From` is the instrument.
  virtual bool ReciveEventEtape(Node& From, const infoTp::Etape& etape);
  static bool Report(Node& From, const infoTp::Etape& etape) {
    return Current && Current->ReciveEventEtape(From, etape);
  }

  int getEtape() const { return etape_en_cour; }
  int getEtapeInter() const { return etape_inter; }
  const infoTp::Etape* Expected() const;  // none: the protocol is finished
  virtual std::string_view ToDo() const;  // the first line on the board that isn't ticked, if there is one
  const ProtocolFile& file() const { return file_; }
  Color AskCarateristique(std::string_view name) const;  // the colour of a solution
  bool checkInSC(const Node& object) const;              // beside the lit burner
  void ResetLiquide();                                   // all liquids as they were when the last step was done

  void OnCreate() override { Current = this; }
  void OnLateFrame() override;

 protected:
  void SendMessage(const std::string& mess) const;
  void KeepLiquids() { unsaved_ = true; }  // as they are at the end of this frame
  std::map<std::string, Color> CouleurSolution;

 private:
  bool Do(Node& From, const infoTp::Etape& expected, const infoTp::Etape& etape);
  void Advance();
  ProtocolFile file_;
  int etape_en_cour = 1, etape_inter = 1;
  bool unsaved_ = true;
};
