/*
 * Builds the voice host of a studio and decides where a finished voice goes. While the studio
 * lives, the voice becomes an ordinary change through Do; afterwards it is written into the kept
 * dialogue in the library.
 */
#include "app/activity/dialogues/studio/DialogueVoices.h"

#include "app/activity/dialogues/studio/DialoguePlace.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/voices/VoiceHost.h"

namespace Quelt::Creator {

namespace {

Task<> PutInLibrary(std::string dialogue, DialoguePlace place, VoiceHost::Change change) {
  return OpenDocument<DialogueDef>::ChangeKept(DialogueLibrary::Library(), std::move(dialogue),
                                               [place = std::move(place), change](DialogueDef& kept) {
                                                 // The place may no longer exist in the kept
                                                 // dialogue; then nothing is changed.
                                                 if (IVoiced* said = place.Voice(kept)) change(*said);
                                               });
}

}  // namespace

Own<VoiceHost> DialogueVoices::HostFor(DialogueStudio& studio) {
  // The reference tells whether the studio is still there, while the shared text keeps the id and
  // name usable after it has gone.
  const Ref<DialogueStudio> open(studio);
  const std::shared_ptr<DialogueDef> last = studio.document().shared();  // stays as the studio left it
  VoiceHost::Setup setup = VoicePlaces::In<DialoguePlace>(last);
  setup.change = [open, last](const std::string& key, const VoiceHost::Change& change) {
    const DialoguePlace place = DialoguePlace::Parse(key);
    if (!open) return PutInLibrary(last->id, place, change).Forget();
    if (!place.Voice(open->dialogue())) return;  // it was deleted meanwhile
    // Looked up again, because the change must go to the dialogue that Do hands over.
    open->Do([&](DialogueDef& dialogue) { change(*place.Voice(dialogue)); });
  };
  setup.stem = [last] { return last->scenarioName.empty() ? last->Name() : last->scenarioName; };
  return Make<VoiceHost>(std::move(setup));
}

}  // namespace Quelt::Creator
