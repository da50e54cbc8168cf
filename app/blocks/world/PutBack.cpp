/*
 * Puts the space back as its makers left it once scripts have changed it. A stopped page leaves
 * traces: the words in its blocks and the time it ended. After a pause, PutAllBack sends home the
 * things those words name and restores those that play took away. AllBack keeps that task, so a
 * stop and a new run share it, and Run waits for it before the page executes. All, Here and Own
 * don't go by traces but walk all the makers' elements, for the room, for this device, or for one
 * person's view.
 */
#include "app/blocks/world/PutBack.h"

#include <set>

#include "app/backend/access/ScenePermissionService.h"
#include "app/blocks/language/EachBlock.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/pages/RoomEffects.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/DeviceLink.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/looks/QueltTextPlate.h"
#include "app/space/looks/TextSystem.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltPdfBoard.h"
#include "app/space/models/ModelClips.h"
#include "app/space/models/ModelParts.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Net = Quelt::Creator::QueltCreatorNet;
using Quelt::UI::QueltLoc, Quelt::UI::PlayNotice, Quelt::UI::QueltToasts;

namespace {

constexpr float Settles = 0.4f;  // seconds until the page has stopped for everybody, and its last moves are heard
constexpr double Patience = 3;   // seconds until it runs anew, though some things aren't back yet

using Words = std::set<std::string, std::less<>>;

// All that is chosen or typed in blocks: things go by their names or ids there.
Words WordsOf(const std::string& pageId) {
  // Words that name no thing may be among these; PutAllBack looks each one up and passes over
  // those without a match.
  Words words;
  const auto document = ProjectRepository::Instance().TryGetPage(pageId);
  if (!document) return words;
  const auto read = [&words](const UnifiedBlock& block) {
    if (!block.Arguments) return;
    for (const auto& [socket, value] : *block.Arguments) {
      if (!value.block() && value.literal.is_string()) words.insert(value.literal.get<std::string>());
    }
  };
  for (const UnifiedBlock& script : document->Roots) EachBlock(script, read);
  return words;
}

bool IsPainted(const RuntimeMadeObject& element) {
  const auto* traits = element.node().Get<QueltElementTraits>();
  // Compares what the traits show now with the element's own settings. A thing without traits
  // counts as unpainted.
  return traits && (traits->Props.painted != element.Props().painted || traits->Props.paint != element.Props().paint);
}

// Scripts mute it on each device.
void Hear(QueltElementTraits& media) {
  // Only a gain of exactly 0 is taken for a mute; any other level is left as it is.
  if (media.LocalGain() == 0) media.SetLocalGain(1);
}

// Sounds, films, clips of its model, its link to a device: only play starts them.
void StopWhatRuns(RuntimeMadeObject& element) {
  const Node& node = element.node();
  auto* media = node.Get<QueltElementTraits>();
  if (media) Hear(*media);
  if (media) media->PutBackForRoom(element);
  if (auto* pages = node.Get<QueltPdfBoard>()) pages->BeginAnew();
  if (auto* parts = node.Get<ModelParts>()) parts->BeginAnew();
  if (auto* clips = node.Get<ModelClips>()) clips->BeginAnew();
  // The room forgets that a picture was opened: else it would open for those who come later.
  if (node.Below<ViewImageOnClick>())
    node.Get<NetView>()->view().ForgetCalls(std::string(Calls::ByPlay).append("RPC_GrowImage"));
  // Played only for a link that is on, so a device that is already off isn't told again.
  if (const auto* link = node.Get<DeviceLink>(); link && link->on()) element.Play(DeviceLink::Call, false);
}

// As its record says, where play has made it otherwise.
void Undo(RuntimeMadeObject& element, const IQueltRecord& record) {
  // Plays a call only where the present value differs from the wanted one, so a thing that play
  // left alone stays silent.
  const auto set = [&element](const char* call, const auto& is, const auto& wanted) {
    if (is != wanted) element.Play(call, wanted);
  };
  set("RPC_SetActive", element.node().active(), record.isActive && !(*PutBack::BeginsHidden)(element));
  // The person here may see it otherwise than the room. The call ends that, too.
  if (element.isMeshVisible != record.isMeshVisible || ElementCalls::ShownInRoom(element) != record.isMeshVisible)
    element.Play("RPC_SetMeshRenderer", record.isMeshVisible);
  set("RPC_Set_Object_Kinematic", element.isKinematic, record.kinematic);
  set("RPC_Set_Object_Trigger", element.isTrigger, record.isTrigger);
  // Gravity and grabbing are read from these two components; without them there is no present
  // value to compare.
  if (const auto* hands = element.node().Get<NetworkGrabbing>())
    set("RPC_Set_Object_Gravity", hands->gravityStatus, record.gravity);
  if (const auto* hold = element.node().Get<ApiObjectGrabbable>())
    set("RPC_Set_Object_Grabbable", hold->isGrabbable, record.grabbable);
  // The cast is null for any record but a text's, and the words are then left alone.
  const auto* text = dynamic_cast<const TPTexte*>(&record);
  if (const auto* words = text ? element.node().Below<ElementText>() : nullptr)
    set("UpdateTextMessage", words->label->text(), text->Text.value_or(""));
  // A colour lies over the settings until those are told again. Only makers can do that; otherwise the room forgets the
  // colour, for those who come later, and all who are there take it off themselves.
  if (IsPainted(element)) {
    if (ScenePermissionService::Instance().MayEditScene()) {
      element.SetElementBlob(element.CurrentProps());
    } else {
      element.node().Get<NetView>()->view().ForgetCalls(std::string(Calls::ByPlay).append("RPC_ChangeMaterialsColors"));
      // Covers only this device; PutBack::Here does the same for a painted thing on the device
      // where it runs.
      element.node().Get<QueltElementTraits>()->Adopt(element.Props().Copy());
    }
  }
  if (const auto* plate = element.node().Get<QueltTextPlate>(); plate && plate->ChangedByScript()) {
    element.Play("UpdateTextBackgroundShown", element.Props().plate);
    element.Play("UpdateTextBackgroundColour", element.Props().plateColour);
  }
  // A parent of 0 takes the thing out from under the one it hangs on.
  if (element.HangsUnder()) element.Play("RPC_Set_Object_Parent", int32_t{0});
}

// Also what play has brought back for its makers: see Deleted.
bool IsOfTheMakers(const RuntimeMadeObject& element) {
  // The record has to be there, because the callers read the makers' values from it.
  return !element.beingDeleted && element.objectData &&
         (!element.MadeByPlay() || QueltRemovedObjects::IsGone(element.objectApiID));
}

Task<> GoHome(Ref<RuntimeMadeObject> element, bool stays = false) {
  (*PutBack::Ending)(element->node());
  // Checked after Ending, as whatever hangs on that may have done away with the element.
  if (!element || !element->objectData) co_return;
  StopWhatRuns(*element);
  Undo(*element, *element->objectData);
  // Comes after Undo, which has already ended any hanging under another thing. With stays, the
  // thing is undone but left where it stands.
  if (!stays) co_await SceneTargets::BringHome(Ref<Node>(element->node()));
}

// What the scripts of a page may have changed since the space was last put back.
struct Traces {
  // Gathered over several stops, until the entry is erased.
  Words words;
  // Real time of the latest stop, from which Settles is counted.
  double endedAt = 0;
  Task<> back;  // on their way
};
PerRoom<std::map<std::string, Traces>> traces;

// Whatever stops the page, its blocks may be others when it runs again.
void NoteTraces(const std::string& page) {
  Traces& left = (*traces)[page];
  // Merged rather than replaced: if a page ran twice with different blocks, things named by either
  // version may need to go back.
  left.words.merge(WordsOf(page));
  left.endedAt = Clock::RealTime();
}

Task<> PutAllBack(std::string page) {
  // If the page ended at 100 and it is now 100.1, this waits 0.3 seconds; from 100.4 on, the
  // difference is held at 0.
  co_await RealSeconds(std::max(static_cast<float>((*traces)[page].endedAt + Settles - Clock::RealTime()), 0.0f));
  if (!traces->contains(page)) co_return;  // the room has ended
  // A copy, so that taking words out below leaves the entry itself whole.
  Words words = (*traces)[page].words;
  PutBack::Stopped.Get()(page);
  // What a running page names is left alone, as sending it home would undo that page's work while
  // it goes on.
  for (const std::string& id : PageExecutionRegistry::RunningIds()) {
    for (const std::string& kept : WordsOf(id)) words.erase(kept);
  }
  std::vector<Task<>> moving;
  std::vector<Task<Ref<Node>>> coming;
  {
    // Lasts to the end of this block, where the work is started; the waiting below lies outside
    // it.
    const QueltEditRecorder::Quietly noEntry;
    std::set<const Node*> seen;
    for (const std::string& word : words) {
      Node* thing = ObjectSelectorRegistry::GetObject(word);
      // One thing may be named both by its name and by its id; the set lets it go home only once.
      auto* element = thing && seen.insert(thing).second ? thing->Get<RuntimeMadeObject>() : nullptr;
      if (element && !element->MadeByPlay() && !element->beingDeleted) moving.push_back(GoHome(Ref(element)));
    }
    // Things that play took away are matched by their records, by name or by id, since blocks may
    // hold either.
    for (const auto& record : QueltRemovedObjects::TakenByPlay()) {
      if (words.contains(record->RecordName()) || words.contains(record->randomNumber.value_or("")))
        coming.push_back(QueltKeptObject::Restore({record->Copy()}));
    }
  }
  const auto isUnderWay = [](const auto& one) { return !one.Done(); };
  // Looks once a frame and gives up after Patience, so a thing that doesn't arrive can't hold the
  // page back for good.
  for (const double end = Clock::RealTime() + Patience;
       Clock::RealTime() < end && (std::ranges::any_of(moving, isUnderWay) || std::ranges::any_of(coming, isUnderWay));)
    co_await NextFrame();
  // Erased last: until then AllBack hands out this same task, and RunAnew can tell that there is
  // something to wait for.
  traces->erase(page);
}

Task<> AllBack(const std::string& page) {
  Traces& left = (*traces)[page];
  // Started once for an entry; whoever asks while it is under way gets the same task and not a
  // second round.
  if (!left.back) left.back = PutAllBack(page);
  return left.back;
}

Task<> RunAnew(Own<PageData> page) {
  // A page that is running, has no traces, or is started by someone who can't edit the scene
  // doesn't wait.
  if (!page->IsExecuting && traces->contains(page->Id) && ScenePermissionService::Instance().CanEditScene())
    co_await AllBack(page->Id);
  // Checked after the wait, during which the page may have been removed or replaced by another
  // with the same id.
  if (PageManager::Instance && PageManager::Instance->GetPage(page->Id) == page)
    PageManager::Instance->ExecutePage(*page, true);
}

constexpr const char* SayStopped = "scripts.stopped";

// The others may be in the middle of it.
void TellWhoStops(const PageData& page) {
  if (!Net::Online()) return;
  std::vector<std::string> others;
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    if (player != Net::Me() && !Net::IsAway(player)) others.push_back(Net::NameOf(player));
  }
  if (others.empty()) return;
  // One other person is named; with three, the text gets "3" instead.
  const int count = static_cast<int>(others.size());
  QueltToasts::Show(
      QueltLoc::Plural("flow.stopped", count, {page.Name, count == 1 ? others[0] : std::to_string(count)}));
  Net::Notice(SayStopped);
}

PerRoom<bool> toldOfStop;

void HearWhoStopped(RoomPlayer* by, const std::string&) {
  // Skips a notice without a sender, one's own, and one that comes while any page still runs here.
  // Only a stop that was shown sets the flag for HearStarted.
  if (!by || by == Net::Me() || !PageExecutionRegistry::RunningIds().empty()) return;
  PlayNotice::ShowKeyWith("flow.stopped.by", Quelt::UI::ToastKind::Info, {Net::NameOf(by)});
  *toldOfStop = true;
}

void HearStarted(const std::string&) {
  // The exchange clears the flag, so if several pages start after a stop, only the first is
  // announced.
  if (std::exchange(*toldOfStop, false)) PlayNotice::ShowKey("flow.begun.again");
}

}  // namespace

void PutBack::Boot() {
  Net::OnNotice(SayStopped, &HearWhoStopped, &Net::Anybody);
  PageExecutionRegistry::OnPageStarted->Listen(Action<const std::string&>(&HearStarted));
  // Heard for stops from elsewhere too, so traces don't depend on PutBack::Stop being the way a
  // page ended.
  PageExecutionRegistry::OnPageStopped->Listen(Action<const std::string&>(&NoteTraces));
}

// Takes all the makers' elements, whether or not a page names them, and waits for none. Stays
// decides which ones keep their place.
void PutBack::All() {
  // Walks a copy, because the list itself may change while things are put back.
  for (RuntimeMadeObject* element : std::vector(*RuntimeMadeObject::All)) {
    if (IsOfTheMakers(*element)) GoHome(Ref(element), (*Stays)(element->node())).Forget();
  }
}

// Brings this device in line with the records. It calls the setters directly and plays nothing, so
// the room isn't told.
void PutBack::Here() {
  for (RuntimeMadeObject* element : std::vector(*RuntimeMadeObject::All)) {
    if (!IsOfTheMakers(*element)) continue;
    const IQueltRecord& record = *element->objectData;
    auto* calls = element->node().Get<ElementCalls>();
    if (calls && element->isMeshVisible != record.isMeshVisible) calls->ShowHere(record.isMeshVisible);
    const auto* text = dynamic_cast<const TPTexte*>(&record);
    auto* words = text ? element->node().Below<ElementText>() : nullptr;
    if (words && words->label->text() != text->Text.value_or("")) words->SetText(text->Text.value_or(""));
    if (IsPainted(*element)) element->node().Get<QueltElementTraits>()->Adopt(element->Props().Copy());
    if (auto* media = element->node().Get<QueltElementTraits>()) {
      Hear(*media);
      media->PutBackHere();
    }
  }
}

// Ends what holds for this person alone. Things return to what the room shows and not to their
// records, so what scripts did for everybody stays.
void PutBack::Own() {
  for (RuntimeMadeObject* element : std::vector(*RuntimeMadeObject::All)) {
    if (!IsOfTheMakers(*element)) continue;
    if (auto* seen = element->node().Get<ElementCalls>()) seen->ShowAsRoom();
    if (auto* words = element->node().Get<TextSystem>()) words->SayAsRoom();
    if (auto* plate = element->node().Get<QueltTextPlate>()) plate->FlowAsRoom();
    // A highlight that holds for all is kept, and so is a mute in the next step; only personal
    // ones end.
    if (auto* chosen = element->node().Get<ObjectSelectorItem>())
      chosen->SetHighlighted(RoomEffects::HoldsForAll("highlight", &element->node()));
    if (auto* media = element->node().Get<QueltElementTraits>();
        media && !RoomEffects::HoldsForAll("media", &element->node()))
      Hear(*media);
    auto* pose = element->node().Get<QueltNetworkTransform>();
    // A thing without a pose of its own here needs no way home, and EndingHere isn't called for
    // it.
    if (!pose || !pose->KeepsOwnPose()) continue;
    pose->GoHomeHere();
    (*EndingHere)(element->node());
  }
}

bool PutBack::Misses() {
  // Deleted skips things by the same lookup, so the two agree on what is missing.
  return std::ranges::any_of(QueltRemovedObjects::TakenByPlay(), [](const auto& record) {
    return !QueltKeptObject::Find(record->randomNumber.value_or(""));
  });
}

Task<> PutBack::Deleted() {
  const bool makes = ScenePermissionService::Instance().MayEditScene();
  std::vector<Task<Ref<Node>>> coming;
  {
    const QueltEditRecorder::Quietly noEntry;
    for (const auto& record : QueltRemovedObjects::TakenByPlay()) {
      SceneMaker* maker = SceneMaker::Instance.Get();
      // What is already there is skipped, so calling this twice doesn't make a second one.
      if (!maker || QueltKeptObject::Find(record->randomNumber.value_or(""))) continue;
      // Without the right to edit, the record is spawned rather than restored. IsOfTheMakers then
      // still counts the thing, by its id among those that are gone.
      coming.push_back(makes ? QueltKeptObject::Restore({record->Copy()})
                             : maker->SpawnSavedElement(record->Copy(), false, true));
    }
  }
  // All are started before the first is awaited, so they come side by side.
  for (const Task<Ref<Node>>& one : coming) co_await one;
}

void PutBack::Stop(PageData& page) {
  // Read before StopPage, since afterwards it would no longer tell whether the page had been
  // running.
  const bool ran = page.IsExecuting;
  PageManager::Instance->StopPage(page);
  if (!ran) return;
  TellWhoStops(page);
  NoteTraces(page.Id);  // before the room says that it has stopped
  // Needs the traces noted just before, as their time sets how long PutAllBack waits. A device
  // that can't edit the scene only notes them.
  if (ScenePermissionService::Instance().CanEditScene()) AllBack(page.Id).Forget();
}

// Written as ::Own because inside this class plain Own is the method.
void PutBack::Run(PageData& page) { RunAnew(::Own<PageData>(&page)).Forget(); }
