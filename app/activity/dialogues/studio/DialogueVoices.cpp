#include "app/activity/dialogues/studio/DialogueVoices.h"

#include "app/activity/dialogues/studio/DialoguePlace.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/voices/VoiceHost.h"

namespace Quelt::Creator {

namespace {

Task<> PutInLibrary(std::string dialogue, DialoguePlace place, VoiceHost::Change change) {
  return OpenDocument<DialogueDef>::ChangeKept(DialogueLibrary::Library(), std::move(dialogue),
                                               [place = std::move(place), change](DialogueDef& kept) {
                                                 if (IVoiced* said = place.Voice(kept)) change(*said);
                                               });
}

}  // namespace

Own<VoiceHost> DialogueVoices::HostFor(DialogueStudio& studio) {
  const Ref<DialogueStudio> open(studio);
  const std::shared_ptr<DialogueDef> last = studio.document().shared();  // stays as the studio left it
  return Make<VoiceHost>(
      VoiceHost::Setup{.find = [open](const std::string& place) -> const IVoiced* {
                         return open ? DialoguePlace::Parse(place).Voice(open->dialogue()) : nullptr;
                       },
                       .change =
                           [open, last](const std::string& key, const VoiceHost::Change& change) {
                             const DialoguePlace place = DialoguePlace::Parse(key);
                             if (!open) return PutInLibrary(last->id, place, change).Forget();
                             if (!place.Voice(open->dialogue())) return;  // it was deleted meanwhile
                             open->Do([&](DialogueDef& dialogue) { change(*place.Voice(dialogue)); });
                           },
                       .stem =
                           [open] {
                             if (!open) return std::string("voice");
                             const DialogueDef& dialogue = open->dialogue();
                             return dialogue.scenarioName.empty() ? dialogue.Name() : dialogue.scenarioName;
                           },
                       .hold = [last](const std::string& key) { return DialoguePlace::Parse(key).Held(*last); },
                       .now = [last](const std::string& held) { return DialoguePlace::Now(*last, held); }});
}

}  // namespace Quelt::Creator
