/*
 * Turns a recording or a picked file into an uploaded voice of something said in the editor's
 * document. StopRecording and ReadFile both end in Send, which makes the lip track, stores the
 * sound and writes link, id, length and track through setup_.change. recording_ and sending_ say
 * what a host is at, and while either is set no other recording or file begins. Places are kept in
 * their held form and turned back by setup_.now once needed. Uploads that fail go to unsent_,
 * which the hosts share with SendAgain and the door's UnsavedWork.
 */
#include "app/activity/voices/VoiceHost.h"

#include "app/activity/voices/QueltVoices.h"
#include "app/activity/voices/VoiceRow.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/ClockText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/network/UnsavedWork.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "base/words/Dates.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

// The host that recorded last, so that leaving can stop it. It stays set after a recording ends,
// when StopRecording returns at once.
PerRun<Ref<VoiceHost>> recorder;  // there is one microphone

// A quarter of a second at the microphone's rate; StopRecording refuses anything shorter.
constexpr size_t Shortest = QueltVoices::Frequency / 4;  // samples
constexpr float QuietAfter = 4, QuietBelow = 0.04f;      // seconds, loudness

// A name that any system takes for a file.
std::string Safe(std::string_view name) {
  // Spaces, dots and slashes fall away: "Anna B." becomes "AnnaB", and a name of nothing but such
  // signs becomes "voice".
  std::string safe;
  for (char32_t character : Text::Characters(name)) {
    if (Text::IsLetter(character) || Text::IsDigit(character) || character == U'_' || character == U'-')
      Text::Add(safe, character);
  }
  return safe.empty() ? "voice" : safe;
}

// The hosts share one source, so a second Listen stops what another host began. It is made at
// first use, and again if it has gone.
SoundSource& Listener() {
  static PerRun<Ref<SoundSource>> source;
  if (!*source) *source = Scenes::Kept().Add("QueltVoiceListen").Add<SoundSource>();
  return **source;
}

}  // namespace

// recording_ is set only while this host records, so one that goes while another records leaves
// the microphone alone.
VoiceHost::~VoiceHost() {
  if (!recording_.place.empty()) QueltVoices::StopRecording();
}

bool VoiceHost::Has(const IVoiced* said, const std::string& language) {
  return said && !QueltVoices::LinkOf(*said, language).empty();
}

std::string VoiceHost::Clock(float seconds) { return ClockText::Minutes(Numbers::RoundToInt(seconds)); }

// ---- what the editor shows

void VoiceHost::Pills(Node& parent, const std::string& place, const std::vector<std::string>& languages) const {
  const IVoiced* said = setup_.find(place);
  Box* row = nullptr;
  for (const std::string& language : languages) {
    if (!Has(said, language)) continue;
    // Made at the first language that has a voice, so nothing is added where there are none.
    if (!row) row = &CreatorUI::Row(parent, "Voices", 6, 26);
    const Color colour = CreatorUI::C(ColorRole::Success);
    const std::string length = Clock(QueltVoices::Length(nullptr, said, language, 0));
    Box& pill = CreatorUI::Pill(*row, QueltLoc::Get("characters.voice.has", {Text::Upper(language), length}),
                                colour.WithAlpha(0.16f), colour);
    UI::QueltTooltipTarget::Explain(&pill, "characters.voice.has.tip");
  }
}

Box& VoiceHost::Controls(Node& parent, const std::string& place, const std::string& language, const Action<>& play) {
  return VoiceRow::Make(parent, {.voices = this, .place = place, .language = language, .play = play})
      .node()
      .Need<Box>();
}

void VoiceHost::NoMicrophoneHint(Node& parent) {
  if (!QueltVoices::CanRecord()) CreatorUI::Hint(parent, "characters.voice.noMicHere");
}

// Fill makes a new label each time, and Watch writes to the latest one given here.
void VoiceHost::ShowClock(Label& label) {
  clock_ = label;
  label.SetEvenDigits(true).SetText(Clock(QueltVoices::RecordedSeconds()));
}

// ---- recording

void VoiceHost::ToggleRecording(const std::string& place, const std::string& language) {
  // The same button starts and stops. A press for another place or language does nothing while
  // this host is busy.
  if (IsRecording(place, language)) return StopRecording();
  if (Busy()) return;
  if (!QueltVoices::CanRecord()) return QueltToasts::ShowKey("characters.voice.noMicHere", ToastKind::Warning);
  if (!QueltVoices::StartRecording()) return QueltToasts::ShowKey("characters.voice.noMic", ToastKind::Error);
  // Held rather than plain, since lines may move before the voice is stored. It also has to be set
  // before Watch looks, which ends on an empty place.
  recording_ = {setup_.hold(place), language};
  recorder = Ref<VoiceHost>(this);
  Redraw();
  Watch().Forget();
}

// Looks once a frame until the recording is stopped or cancelled or the host has ended. loudest is
// the peak since the beginning, not the level of the moment.
Task<> VoiceHost::Watch() {
  float loudest = 0;
  bool warned = false;
  while (true) {
    co_await NextFrame();
    if (Ended() || recording_.place.empty()) co_return;
    const float seconds = QueltVoices::RecordedSeconds(), level = QueltVoices::Level();
    loudest = std::max(loudest, level);
    if (clock_) clock_->SetText(Clock(seconds));
    // The exchange comes last, so the warning counts as given only when it is shown. At 4.2
    // seconds with a peak of 0.03 it appears; a single earlier peak of 0.05 prevents it.
    if (seconds > QuietAfter && loudest < QuietBelow && !std::exchange(warned, true))
      QueltToasts::ShowKey("characters.voice.quiet", ToastKind::Warning);
    // At 29.75 seconds the recording is stopped and kept, not dropped. The next round then finds
    // an empty place and ends.
    if (seconds < Longest) continue;
    QueltToasts::ShowKey("characters.voice.tooLong");
    StopRecording();
  }
}

void VoiceHost::StopRecording() {
  if (recording_.place.empty()) return;
  // Emptied before anything else, so a second call returns at once. The Voice lives on in the
  // local copy for Send.
  Voice voice = std::exchange(recording_, {});
  std::vector<float> samples = QueltVoices::StopRecording();
  if (samples.size() < Shortest) return Refuse("characters.voice.silent");
  // The members are filled in this order, so the bytes are written before the samples are moved
  // away. The time in the name tells takes of the same line apart.
  File file{
      .name = Safe(setup_.stem()) + "_" + voice.language + "_" + Dates::Format(Dates::Now(), "yyyyMMddHHmmss") + ".wav",
      .bytes = QueltWav::Write(samples, QueltVoices::Frequency, 1),
      .mime = "audio/wav",
      .samples = std::move(samples),
      .rate = QueltVoices::Frequency};
  Send(std::move(voice), std::move(file)).Forget();
}

// The samples that StopRecording returns are dropped, and no Redraw is raised here.
void VoiceHost::Cancel() {
  if (recording_.place.empty()) return;
  QueltVoices::StopRecording();
  recording_ = {};
}

// ---- files

void VoiceHost::PickFile(const std::string& place, const std::string& language) {
  // The place is held when the picker opens, as the document may change before a file is chosen.
  UI::QueltFilePicker::ChooseFile({this,
                                   [this, held = setup_.hold(place), language](const std::vector<std::string>& paths) {
                                     // Asked only now, since a recording or an upload may have
                                     // begun while the picker was open.
                                     if (!Busy()) ReadFile({held, language}, paths.front()).Forget();
                                   }},
                                  {}, {}, {".wav", ".mp3"});
}

Task<> VoiceHost::ReadFile(Voice voice, std::string path) {
  const uint64_t size = Files::Size(path);
  // Checked before reading. An empty file gets the same message as one above 10 << 20 = 10485760
  // bytes.
  if (size == 0 || size > LargestFile) co_return Refuse("characters.voice.tooBig");
  // Set ahead of the slow reading and decoding, so Busy holds throughout. The ways out from here
  // pass through Refuse or Send, which clear it.
  sending_ = voice;
  Redraw();
  // Without a slash, rfind gives npos, and npos + 1 is 0: the whole path is the name.
  File file{.name = path.substr(path.rfind('/') + 1)};
  file.mime = Text::Lower(file.name).ends_with(".mp3") ? "audio/mpeg" : "audio/wav";
  file.bytes = (co_await Workers::Run([path] { return Files::Read(path, LargestFile); })).value_or("");
  QueltWav::Sound sound = co_await QueltVoices::Decode(file.bytes);
  if (sound.samples.empty()) co_return Refuse("characters.voice.unreadable");
  // One second beyond MaxSeconds is let through: at 8000 samples a second, 8000 more samples. The
  // cast keeps the product out of int's range.
  if (sound.samples.size() > static_cast<size_t>(sound.rate) * (QueltVoices::MaxSeconds + 1))
    co_return Refuse("characters.voice.uploadTooLong", {QueltVoices::MaxSeconds});
  file.samples = std::move(sound.samples);
  file.rate = sound.rate;
  co_await Send(std::move(voice), std::move(file));
}

void VoiceHost::Refuse(std::string_view key, const QueltLoc::Arguments& arguments) {
  sending_ = {};
  const bool again = key == "characters.voice.silent";  // one only has to speak
  QueltToasts::Show(QueltLoc::Get(key, arguments), again ? ToastKind::Warning : ToastKind::Error);
  Redraw();
}

void VoiceHost::Boot() {
  // Work that counts here is what failed and what is still being sent.
  UnsavedWork::Add({.name = "recordings",
                    .count = [] { return unsent_->size() + underWay_->size(); },
                    .isSaving =
                        [] {
                          // Stopping comes before the look at underWay_, since the recording may
                          // become an upload that counts there.
                          if (*recorder) recorder->Get()->StopRecording();  // who leaves has said what they wanted to
                          return !underWay_->empty();
                        },
                    .save = &VoiceHost::SaveAll,
                    .letGo =
                        [] {
                          unsent_->clear();
                          // Uploads still running erase their own entry later; erasing one that is
                          // gone does nothing.
                          underWay_->clear();
                        }});
}

// An upload may take minutes to fail. Nobody waits that long at the door, and it goes on while they stay.
Task<bool> VoiceHost::SaveAll() {
  constexpr double Patience = 15;  // seconds
  // Begun before the waiting, which also covers uploads that were already under way.
  const Task<bool> again = SendAgain();
  const auto isOver = [&] { return again.Done() && underWay_->empty(); };
  // The leading :: is needed, because VoiceHost has a Clock of its own.
  for (const double until = ::Clock::RealTime() + Patience; !isOver() && ::Clock::RealTime() < until;)
    co_await NextFrame();
  if (!isOver()) QueltToasts::ShowKey("characters.voice.failed", ToastKind::Error);
  co_return isOver() && unsent_->empty();
}

// Those that wait for their turn still count as unsent. What fails again goes to the end.
Task<bool> VoiceHost::SendAgain() {
  // The number of tries is fixed at the start: with two that fail again, both are tried once and
  // the loop ends. The list is checked as well, as it may shrink during an upload.
  for (size_t left = unsent_->size(); left > 0 && !unsent_->empty(); --left) {
    // Taken out before the wait, because Send changes unsent_ itself. next also holds the host
    // while it sends.
    Unsent next = std::move(unsent_->front());
    unsent_->erase(unsent_->begin());
    co_await next.host->Send(std::move(next.voice), std::move(next.file));
  }
  co_return unsent_->empty();
}

// Takes voice and file by value, so they last as long as the task. The order matters: track and
// length are taken from the samples before these are moved into the clip.
Task<> VoiceHost::Send(Voice voice, File file) {
  // Counts the upload by the address of its file and takes it off again on whichever way the task
  // ends.
  struct Sending {
    const File* file;
    explicit Sending(const File& sent) : file(&sent) { underWay_->insert(file); }
    ~Sending() { underWay_->erase(file); }
  } const counted(file);
  // A new take replaces one that failed earlier for the same thing and language, so a retry can't
  // bring the old one back.
  std::erase_if(*unsent_, [&](const Unsent& one) {
    return one.host == this && Is(one.voice, setup_.now(voice.place), voice.language);
  });
  sending_ = voice;
  Redraw();
  const QueltVoiceTrack track =
      co_await Workers::Run([&file] { return QueltVoiceTrack::FromSamples(file.samples, file.rate); });
  const float seconds = static_cast<float>(file.samples.size()) / static_cast<float>(file.rate);
  const QueltLibraryFiles::Stored stored =
      co_await QueltVoices::Store(file.name, file.bytes, file.mime, seconds, track);
  if (!stored) {
    Log::Warning("[VoiceHost] Voice upload failed: " + stored.why);
    // The entry owns the host, so a retry still works after the editor has let go of it.
    unsent_->push_back({Own<VoiceHost>(this), std::move(voice), std::move(file)});
    sending_ = {};
    QueltToasts::ShowAction(QueltLoc::Get("characters.voice.failed"), "error", QueltLoc::Get("common.retry"),
                            Action<>([] { SendAgain().Forget(); }));
    co_return Redraw();
  }
  const std::string link = TextOf(*stored, "fichier");
  QueltVoices::Keep(link, QueltVoices::Clip(std::move(file.samples), file.rate), file.bytes);
  const int id = IntOf(*stored, "id");
  // Asked after the upload, since the thing may have moved or been removed in the meantime.
  const std::string place = setup_.now(voice.place);
  sending_ = {};
  if (place.empty()) co_return Redraw();  // what it was for has been removed
  setup_.change(place, [&](IVoiced& said) {
    said.sound[voice.language] = link;
    said.soundIds[voice.language] = id;
    // Kept to a tenth: 3.26 becomes 32.6, then 33, then 3.3.
    said.seconds[voice.language] = static_cast<float>(Numbers::Round(seconds * 10.0) / 10);
    // Without a track the old one has to go, or the lips would follow the former voice.
    if (track.Count() > 0)
      said.lipsync[voice.language] = track.Write();
    else
      said.lipsync.erase(voice.language);
  });
  QueltToasts::ShowKey("characters.voice.saved", ToastKind::Success);
  Redraw();
}

// The four entries of a language go together, as Send writes them together.
void VoiceHost::Remove(const std::string& place, const std::string& language) {
  setup_.change(place, [&](IVoiced& said) {
    said.sound.erase(language);
    said.soundIds.erase(language);
    said.seconds.erase(language);
    said.lipsync.erase(language);
  });
  Redraw();
}

Task<> VoiceHost::Listen(std::string link) {
  SoundSource& source = Listener();
  // While something plays, a call only stops it, whichever link it came with.
  if (source.playing()) {
    source.Stop();
    co_return;
  }
  Own<SoundClip> clip = co_await QueltVoices::Load(std::move(link));
  if (!clip) co_return QueltToasts::ShowKey("characters.voice.cannotPlay", ToastKind::Error);
  // Fetched anew, since the source may have gone while the clip was loading.
  SoundSource& now = Listener();
  now.clip = std::move(clip);
  now.Play();
}

}  // namespace Quelt::Creator
