/*
 * Keeps the learner's place in a protocol as a pair of step and part, and judges each reported
 * action against the entry at that place. A report goes through ReciveEventEtape to Do, which lets
 * the pipette or the thermocycler act on the liquids. Only a report that fits goes on to Advance,
 * which ticks the board, moves the place and sets the flag on which OnLateFrame saves the liquids.
 * ResetLiquide returns to that save.
 */
#include "app/worlds/practical/SDK_Chimie_Protocol.h"

#include "app/interface/notices/PlayNotice.h"
#include "app/worlds/practical/ProtocolBoard.h"
#include "app/worlds/practical/SDK_Chimie_BecBusen.h"
#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"
#include "app/worlds/practical/SDK_Chimie_Thermocycleur.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"

using infoTp::Etape;

void SDK_Chimie_Protocol::Run(ProtocolFile protocol) {
  file_ = std::move(protocol);
  CouleurSolution = file_.colours;
  etape_en_cour = etape_inter = 1;
  if (board) board->Write(file_);
}

void SDK_Chimie_Protocol::Translate(const ProtocolFile& other) {
  file_.Translate(other);
  if (!board) return;
  // Read before the board is written anew, so that a warning that was showing can be sent again
  // from the translated step.
  const bool warned = !board->warning().empty();
  board->Write(file_);
  for (const auto& [step, parts] : file_.steps) {
    for (const auto& [part, etape] : parts) {
      // Pairs compare by step first, then by part: at step 2, part 1, the entry (1, 3) gets its
      // tick and (2, 1) doesn't.
      if (std::pair(step, part) < std::pair(etape_en_cour, etape_inter)) board->Tick(step, part);
    }
  }
  board->Turn(etape_en_cour, etape_inter);
  if (warned && Expected()) SendMessage(Expected()->avertissement);
}

const Etape* SDK_Chimie_Protocol::Expected() const {
  const auto step = file_.steps.find(etape_en_cour);
  if (step == file_.steps.end()) return nullptr;
  const auto part = step->second.find(etape_inter);
  return part == step->second.end() ? nullptr : &part->second;
}

std::string_view SDK_Chimie_Protocol::ToDo() const {
  for (const auto& [step, parts] : file_.steps) {
    for (const auto& [part, etape] : parts) {
      if (etape.visible && std::pair(step, part) >= std::pair(etape_en_cour, etape_inter)) return etape.text;
    }
  }
  return {};
}

Color SDK_Chimie_Protocol::AskCarateristique(std::string_view name) const {
  auto found = CouleurSolution.find(std::string(name));
  // A name without a colour of its own takes the protocol's base colour, and white if there is
  // none.
  if (found == CouleurSolution.end()) found = CouleurSolution.find(ProtocolFile::Base);
  return found == CouleurSolution.end() ? Color{1, 1, 1, 1} : found->second;
}

bool SDK_Chimie_Protocol::checkInSC(const Node& object) const { return BecBusen && BecBusen->DansLaZone(object); }

bool SDK_Chimie_Protocol::ReciveEventEtape(Node& From, const Etape& etape) {
  const Etape* expected = Expected();
  if (!expected) return false;
  const bool fits = expected->Equals(etape);
  // The burner is checked first because Do already changes liquids: a report refused for the
  // burner leaves them as they were.
  if ((expected->checkBec && !checkInSC(From)) || !Do(From, *expected, etape)) {
    SendMessage(expected->avertissement);
    return false;
  }
  // Drawing out of turn is accepted without moving the place: if a tube is due and the pipette
  // draws again, this returns true and the tube is still due.
  if (fits) Advance();
  return true;
}

// Between the steps one may draw what one likes, so that whoever has spilled something can go on. Everything else has
// to be the next step.
bool SDK_Chimie_Protocol::Do(Node& From, const Etape& expected, const Etape& etape) {
  const bool fits = expected.Equals(etape);
  // When a draw is itself the next step, it has to be the right one, so the exception for free
  // drawing doesn't apply.
  if (!fits && (etape.type_etape != infoTp::AjoutDansPipette || expected.type_etape == infoTp::AjoutDansPipette))
    return false;
  auto* pipette = From.Get<SDK_Chimie_PipetteAction>();
  switch (etape.type_etape) {
    case infoTp::AjoutDansPipette: return pipette && pipette->applyRemove();
    case infoTp::AjoutDansTube:
    case infoTp::AjoutDansColonne: return pipette && pipette->applyAjoute(expected);
    case infoTp::thermo:
      // The step's own entry goes along, not the report: the machine reads from it what each
      // liquid becomes.
      if (auto* machine = From.Get<SDK_Chimie_Thermocycleur>()) machine->melangeInThermo(expected);
      return true;
    default: return true;
  }
}

// Needs a current entry, which ReciveEventEtape has checked. The tick comes before the place
// moves, as it belongs to the entry just done.
void SDK_Chimie_Protocol::Advance() {
  if (board) board->EndWarning();
  if (board && Expected()->visible) board->Tick(etape_en_cour, etape_inter);
  // With parts 1 and 2 in step 3, part 1 leads to part 2. After that, part 3 is missing, so the
  // place becomes part 1 of the next step there is, which is 5 if 4 is left out. Behind the last
  // step it becomes one more than that step, where Expected finds nothing.
  if (!file_.steps[etape_en_cour].contains(++etape_inter)) {
    const auto next = file_.steps.upper_bound(etape_en_cour);
    etape_en_cour = next == file_.steps.end() ? etape_en_cour + 1 : next->first;
    etape_inter = 1;
  }
  if (board) board->Turn(etape_en_cour, etape_inter);
  if (!Expected()) Quelt::UI::PlayNotice::ShowKey("practical.done", Quelt::UI::ToastKind::Success);
  Advanced();
  KeepLiquids();
}

void SDK_Chimie_Protocol::SendMessage(const std::string& mess) const {
  if (board) board->Warn(mess);
}

// The instrument has moved the reported thing by now.
void SDK_Chimie_Protocol::OnLateFrame() {
  // The flag starts out true, so the first late frame saves the liquids the bench begins with, and
  // ResetLiquide has something to return to before any step is done.
  if (!std::exchange(unsaved_, false)) return;
  for (SDK_Chimie_Wobble* liquid : node().AllBelow<SDK_Chimie_Wobble>()) liquid->saveLiquide();
  for (auto* pipette : node().AllBelow<SDK_Chimie_PipetteAction>()) pipette->saveLiquide();
}

void SDK_Chimie_Protocol::ResetLiquide() {
  for (SDK_Chimie_Wobble* liquid : node().AllBelow<SDK_Chimie_Wobble>()) liquid->ResetLiquide();
  for (auto* pipette : node().AllBelow<SDK_Chimie_PipetteAction>()) pipette->ResetLiquide();
}
