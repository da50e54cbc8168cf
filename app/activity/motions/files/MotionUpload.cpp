/*
 * Lets one choose a motion file, look at its takes, name and trim them, and put the chosen ones
 * into the library. Read has the file imported and makes a draft of each take; the page is then
 * rebuilt in parts from the drafts, with shown_ saying which one the preview, the trim bar and the
 * form work on. Send stores the chosen drafts one after another and hands the new ids to Done. A
 * counter of readings drops late answers for an earlier file, and while sending no other file is
 * read.
 */
#include "app/activity/motions/files/MotionUpload.h"

#include "app/activity/motions/MotionForm.h"
#include "app/activity/motions/MotionPictures.h"
#include "app/activity/motions/QueltTrimBar.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "base/Numbers.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr const char* Folder = "quelt/animations";

// A word counts wherever it occurs, also inside another word, and must be in lower case here
// because the names are lowered first.
struct Hint {
  std::string_view category;
  std::initializer_list<std::string_view> words;
};
// The order decides, as the first row with a hit wins: "Sit and talk" becomes sitting, not
// talking.
const Hint Hints[] = {{"walking", {"walk", "run", "jog", "stride", "marche", "course"}},
                      {"sitting", {"sit", "seat", "assis"}},
                      {"talking", {"talk", "speak", "convers", "parle"}},
                      {"gestures", {"wave", "point", "clap", "nod", "bow", "salute", "thumb", "shrug"}},
                      {"emotions", {"happy", "sad", "angry", "laugh", "cry", "joy", "surpris"}},
                      {"work", {"type", "typing", "box", "carry", "lift", "work"}}};

// Goes by the end of the key. A failure with any other ending shows at the first check, as the
// file itself couldn't be read.
QueltMotionImport::Step FailedStep(std::string_view key) {
  if (key.ends_with(".skeleton")) return QueltMotionImport::Skeleton;
  return key.ends_with(".tooLong") || key.ends_with(".noAnimation") ? QueltMotionImport::Motion
                                                                    : QueltMotionImport::Converted;
}

std::string Percent(float share) { return std::to_string(Numbers::RoundToInt(share * 100)); }

}  // namespace

// Where no word helps, a motion that loops is taken for a way of standing and one that ends for a
// gesture.
std::string_view MotionUpload::Guess(std::string_view words, bool loops) {
  const std::string small = Text::Lower(words);
  for (const Hint& hint : Hints) {
    if (std::ranges::any_of(hint.words, [&](std::string_view word) { return small.find(word) != small.npos; }))
      return hint.category;
  }
  return loops ? "standing" : "gestures";
}

// Makes a name out of a file's: "walk_-loop.v2" becomes "Walk loop v2", as several gaps in a row
// give one space. A name of nothing but gaps becomes "Animation".
std::string MotionUpload::Pretty(std::string_view fileName) {
  std::string pretty;
  for (const char letter : fileName) {
    const bool gap = letter == '_' || letter == '-' || letter == '.';
    if (!gap)
      pretty += letter;
    else if (!pretty.empty() && pretty.back() != ' ')
      pretty += ' ';
  }
  pretty = Text::Trim(pretty);
  if (pretty.empty()) return "Animation";
  // The rest starts after the size of the first letter, not after 1, since a letter may take
  // several bytes.
  const std::string first = Text::Cut(pretty, 1);
  return Text::Upper(first) + pretty.substr(first.size());
}

// Below 0.05 a single decimal would round to 0, so it is called a pose instead. From ten seconds
// on the decimal is dropped.
std::string MotionUpload::Seconds(float seconds) {
  if (seconds < 0.05f) return QueltLoc::Get("anim.pose");
  return QueltLoc::Get("motions.seconds", {UI::QueltNumbers::Say(seconds, seconds < 10 ? "0.#" : "0")});
}

// Both searches may find nothing: without a slash the + 1 wraps to 0, and without a dot the whole
// name stays. "/tmp/Slow.walk.glb" gives "Slow.walk", and ".glb" leaves nothing, hence the word in
// its place.
std::string MotionUpload::BaseName() const {
  const std::string name = path_.substr(path_.rfind('/') + 1), base = name.substr(0, name.rfind('.'));
  return base.empty() ? "animation" : base;
}

// ---- reading a file

void MotionUpload::PickFile() {
  UI::QueltFilePicker::ChooseFile(
      {this, [this](const std::vector<std::string>& paths) { Read(paths.front()).Forget(); }}, {}, {},
      QueltMotionImport::Extensions);
}

Task<> MotionUpload::Read(std::string path) {
  // Store still needs path_ and original_ of the file being sent, so these must not change under
  // it.
  if (sending_) co_return;
  // The number of this reading. Whatever comes back later compares it with reads_ and gives up if
  // another has begun.
  const int read = ++reads_;
  path_ = path;
  // Store uploads the file again once this is empty; otherwise the new motions would name the
  // former file as their original.
  original_.clear();
  reading_ = true;
  result_ = {};
  passed_.clear();
  drafts_.clear();
  shown_ = 0;
  // Without this BuildStage could keep the former stage once there are drafts again.
  preview_ = nullptr;
  BuildHead();
  BuildStage();
  BuildSide();
  // Steps are reported while the file is still being read, so the checks fill one by one.
  ImportResult result = co_await QueltMotionImport::Read(path, {this, [this, read](QueltMotionImport::Step step) {
                                                                  if (read != reads_) return;
                                                                  passed_.insert(step);
                                                                  BuildSide();
                                                                }});
  if (Ended() || read != reads_) co_return;  // another file was chosen meanwhile
  result_ = std::move(result);
  reading_ = false;
  // The drafts come first, as the three parts of the page are built from them.
  MakeDrafts();
  BuildHead();
  BuildStage();
  BuildSide();
}

void MotionUpload::MakeDrafts() {
  for (const ImportedTake& take : result_.takes) {
    // Drafts are held by handles that can be copied: Send works on the same drafts as the page,
    // not on copies of them.
    Draft& draft = *drafts_.emplace_back(::Make<Draft>());
    draft.data = take.motion;
    draft.travels = take.travels;
    MotionDef& motion = draft.motion;
    motion.id = "new:" + Secure::HexId();  // of this attempt, until the library gives it another
    // A single take is named after its file. Of several, each keeps its own name or gets its
    // number, which starts at 1 because the draft is already in the list here.
    motion.name.Set(Text::Cut(result_.takes.size() == 1 ? Pretty(BaseName())
                              : take.name.empty()       ? QueltLoc::Get("anim.upload.take", {drafts_.size()})
                                                        : take.name,
                              MotionForm::LongestName));
    motion.category = Guess(BaseName() + " " + take.name, take.loops);
    motion.source = {.kind = MotionSource::Upload,
                     .format = result_.format,
                     .skeleton = result_.skeleton,
                     .length = take.motion->Length()};
    // A take that travels is kept in place at first, and the form can change that.
    motion.settings = {.speed = 1, .loop = take.loops, .mirror = false, .inPlace = take.travels};
  }
}

// The preview and the picture need an entry before anything is stored, so the motion is put into
// it directly. The made-up source goes into a copy: in the draft it would look to Store like a
// motion already uploaded.
QueltAnimations::Entry MotionUpload::EntryOf(const Draft& draft) const {
  MotionDef motion = draft.motion;
  motion.source.motion = "draft:" + draft.motion.id;
  AnimEntry entry = *QueltAnimations::Read(motion);
  entry.motion = draft.data;
  return std::make_shared<const AnimEntry>(std::move(entry));
}

// ---- the page

void MotionUpload::Build(Node& page) {
  // The rows may be built anew while drafts exist, and the three parts at the end then show them
  // again.
  head_ = CreatorUI::Row(page, "Head", 10, 44);
  constexpr float High = 600, Least = 300;  // it takes what the window has
  Box& row = CreatorUI::Row(page, "Upload", 18, High, Align::UpperLeft);
  Factory::Size(row, -1, High, 1, 1).SetMinHeight(Least);
  row.node().Get<RowLayout>()->SetExpand(false, true);
  left_ = CreatorUI::Column(row, "Left", 10);
  Factory::Size(*left_, UI::QueltPhoneSize::IsTablet() ? 420 : 520);
  if (DeviceManager::IsMobile()) {  // its rows are higher there, and all of them higher than the screen
    const CreatorUI::List list = CreatorUI::Scroll(row, "Side");
    Factory::Size(list.view, UI::QueltPhoneSize::IsPhone() ? 480 : 380, -1, 1);
    list.content.node().Get<ColumnLayout>()->SetSpacing(10);
    side_ = list.content;
  } else {
    side_ = CreatorUI::Column(row, "Side", 10);
    Factory::FillWidth(*side_);
  }
  foot_ = CreatorUI::Row(page, "Foot", 10, 44);
  // The former preview belongs to the former page; null makes BuildStage create one in the new
  // column.
  preview_ = nullptr;
  BuildHead();
  BuildStage();
  BuildSide();
}

// Does nothing while sending, as Send goes on working with the drafts and the page. The empty list
// says that nothing was made.
void MotionUpload::Back() {
  if (!sending_) Done({});
}

// Also called whenever a take is switched on or off or sending begins or fails, since the button
// depends on both. Before Build there is no row yet, and it does nothing.
void MotionUpload::BuildHead() {
  if (!head_) return;
  CreatorUI::Clear(*head_);
  CreatorUI::Clear(*foot_);
  // In the library of a phone there is no height for a row of its own.
  Box& last = !alone && UI::QueltPhoneSize::IsPhone() ? *head_ : *foot_;
  head_->node().SetActive(!alone);
  // The foot shows up just when it is the row with the button and there is something to add.
  foot_->node().SetActive(&last == foot_.Get() && !drafts_.empty());
  if (!alone) {
    WayBack::Add(*head_, "motions.library.title", {this, &MotionUpload::Back});
    CreatorUI::Label(*head_, "anim.upload.title", TextRole::Subheading);
  }
  if (drafts_.empty()) return;
  CreatorUI::Spring(last);
  add_ = CreatorUI::Button(last, "anim.upload.add", ButtonVariant::Primary, "cloud_upload",
                           {this, [this] { Send().Forget(); }}, ControlSize::Medium, "anim.upload.add.tip");
  add_->SetInteractable(AnyChosen() && !sending_);
  // The new button has its plain label again, so the progress has to be written over it.
  if (sending_) ShowProgress(0);
}

bool MotionUpload::AnyChosen() const {
  return std::ranges::any_of(drafts_, [](const Own<Draft>& draft) { return draft->chosen; });
}

// Takes a share from 0 to 1: one of three stored gives 33.
void MotionUpload::ShowProgress(float share) {
  if (add_ && add_->label) add_->label->SetText(QueltLoc::Get("anim.upload.sending", {Percent(share)}));
}

// One preview for all takes: another take only moves it otherwise.
void MotionUpload::BuildStage() {
  // Keeps the stage while it has both a preview and drafts. Without drafts it is rebuilt on each
  // call, which is how the area changes between choosing and reading.
  if (!left_ || (preview_ && !drafts_.empty())) return;
  CreatorUI::Clear(*left_);
  Box& stage = CreatorUI::Card(*left_, "Stage", ColorRole::SurfaceSunken, 14, 14, 14);
  Factory::Size(stage, -1, drafts_.empty() ? 600.0f : 490.0f, 1, 1).SetMinHeight(160);
  LitStage::Paint(*stage.node().Get<Image>(), 14);
  if (drafts_.empty()) return BuildPickArea(stage);
  preview_ = QueltMotionPreview::Make(stage, 1040, 1068);
  // After the line above, as Show plays the draft in preview_.
  Show(shown_);
}

void MotionUpload::BuildPickArea(Node& stage) {
  stage.Add<UI::QueltPaper>();
  stage.Get<ColumnLayout>()->SetAlign(Align::MiddleCenter);
  Factory::Size(CreatorUI::Icon(stage, reading_ ? "hourglass_empty" : "upload_file", 64, ColorRole::TextMuted), 64, 64,
                0);
  const auto centre = [](Label& label) { label.SetWrap(true).SetAlign(AlignX::Center, AlignY::Middle); };
  // While a file is read there is its name and no button.
  if (reading_) {
    const std::string name = path_.substr(path_.rfind('/') + 1);
    return centre(CreatorUI::Words(stage, QueltLoc::Get("anim.upload.reading", {name})));
  }
  centre(CreatorUI::Label(stage, "anim.upload.pick.title", TextRole::Subheading));
  centre(CreatorUI::Hint(stage, "anim.upload.pick.hint"));
  CreatorUI::Button(stage, "anim.upload.pick", ButtonVariant::Primary, "upload_file", {this, &MotionUpload::PickFile});
}

// One row with one of three states. A failure goes before a step that has passed, and a step that
// has neither shows as waiting.
void MotionUpload::AddCheck(QueltMotionImport::Step step, std::string_view key, const std::string& detail) {
  const bool failed = !result_.failKey.empty() && FailedStep(result_.failKey) == step, passed = passed_.contains(step);
  // The step is used as the index, so these must stand in the order of the enum, and a new step
  // needs a name here.
  constexpr std::string_view Names[] = {"Converted", "Skeleton", "Motion", "Loop"};
  Box& row = CreatorUI::Row(*side_, "Check_" + std::string(Names[step]), 10);
  Factory::Size(row).SetMinHeight(28);  // higher, where its words take several lines
  Factory::Size(CreatorUI::Icon(row,
                                failed   ? "error"
                                : passed ? "check_circle"
                                         : "hourglass_empty",
                                20,
                                failed   ? ColorRole::Danger
                                : passed ? ColorRole::Success
                                         : ColorRole::TextMuted),
                22, 22, 0);
  CreatorUI::Label(row, key, TextRole::Body, failed || passed ? ColorRole::TextPrimary : ColorRole::TextMuted);
  if (detail.empty()) return;
  CreatorUI::Spring(row);
  CreatorUI::Words(row, detail, TextRole::BodySmall, ColorRole::TextSecondary);
}

void MotionUpload::BuildChecks() {
  CreatorUI::Overline(*side_, "anim.upload.checks");
  AddCheck(QueltMotionImport::Converted, "anim.upload.check.read", "");
  // The family of the skeleton is named once that step has passed, not as soon as the result has
  // it.
  AddCheck(QueltMotionImport::Skeleton, "anim.upload.check.skeleton",
           result_.skeleton.empty() || !passed_.contains(QueltMotionImport::Skeleton)
               ? ""
               : QueltLoc::Get("anim.upload.family." + result_.skeleton));
  AddCheck(QueltMotionImport::Motion, "anim.upload.check.motion", "");
  // Goes by the take that is shown, so the words of the last check can change with it. The test
  // for drafts comes first, as shown_ is 0 even when there are none.
  const bool once = !drafts_.empty() && !drafts_[shown_]->data->Loops();
  AddCheck(QueltMotionImport::Loop, once ? "anim.upload.check.once" : "anim.upload.check.loop", "");
}

// Its list of takes stays where it was scrolled to. Before a file is chosen there is nothing to check, and the area
// where one chooses it takes the whole width.
void MotionUpload::BuildSide() {
  if (!side_) return;
  // Looked up by name because on mobile side_ is just the content of a scroll view, and it is the
  // view that has to go. Both ways of building it use the name "Side".
  left_->node().parent()->Child("Side")->SetActive(!path_.empty());
  CreatorUI::Refill(*side_, {this, &MotionUpload::FillSide});
}

void MotionUpload::FillSide() {
  BuildChecks();
  // After a failure the reason and a way to choose another file follow the checks; the form below
  // needs drafts.
  if (!result_.failKey.empty()) {
    CreatorUI::Label(*side_, result_.failKey, TextRole::Body, ColorRole::Danger).SetWrap(true);
    CreatorUI::Button(*side_, "anim.upload.another", ButtonVariant::Secondary, "upload_file",
                      {this, &MotionUpload::PickFile});
  }
  if (drafts_.empty()) return;
  if (result_.leftOut) CreatorUI::Hint(*side_, "anim.upload.leftOut");
  Factory::Divider(*side_);
  if (drafts_.size() > 1) BuildTakes();
  // The form gets a way to find the motion rather than a pointer, as the drafts can be replaced or
  // run out while its controls exist.
  const MotionForm::Find shown = [this] { return drafts_.empty() ? nullptr : &drafts_[shown_]->motion; };
  const Action<bool> changed(this, [this](bool settled) {
    // Changes that aren't settled yet don't restart the preview.
    if (!settled) return;
    preview_->Play(EntryOf(*drafts_[shown_]));
    if (drafts_.size() > 1) BuildSide();  // the list of takes says its name, too
  });
  MotionForm::AddName(*side_, shown, changed);
  MotionForm::Add(*side_, shown, changed, EntryOf(*drafts_[shown_]));
}

void MotionUpload::BuildTakes() {
  constexpr float RowHeight = 50;
  CreatorUI::Overline(*side_, "anim.upload.takes");
  CreatorUI::List list = CreatorUI::Scroll(*side_, "Takes");
  // At most four rows are in view and the others are scrolled to: two takes give 104, six give
  // 204.
  Factory::Size(list.view.node(), -1, static_cast<float>(std::min<size_t>(drafts_.size(), 4)) * RowHeight + 4, 1, 0);
  for (size_t i = 0; i < drafts_.size(); ++i) {
    const Draft& draft = *drafts_[i];
    Box& row = CreatorUI::Row(list.content, "Take_" + std::to_string(i), 10, RowHeight - 6);
    Toggle& keep = Factory::Switch(row, "Keep", "", true);
    Factory::Size(keep, 52, 32, 0);
    // Set quietly and before the listener is there, so that building the list doesn't count as a
    // choice.
    keep.SetQuietly(draft.chosen);
    // Holds the index, not the draft. That works because Read and a failed Send rebuild this list
    // after they change the drafts.
    keep.changed.Listen(this, [this, i](bool on) {
      drafts_[i]->chosen = on;
      BuildHead();
    });
    QueltButton& show =
        CreatorUI::Button(row, "", i == shown_ ? ButtonVariant::Secondary : ButtonVariant::Ghost, "play_arrow",
                          {this,
                           [this, i] {
                             // Show changes shown_, and the side is then built again so that the
                             // list marks this take and the form edits it.
                             Show(i);
                             BuildSide();
                           }},
                          ControlSize::Small, "anim.upload.show.tip");
    show.label->SetText(draft.motion.name.Get() + "  ·  " + Seconds(draft.data->Length()));
    // The name is free text, so nothing in it is to be read as a tag.
    show.label->SetTags(false).SetOverflow(Overflow::Ellipsis);
    Factory::FillWidth(show);
  }
}

// Needs a preview and a valid index. Besides the take that plays it changes the controls below the
// stage, which stays as it is.
void MotionUpload::Show(size_t draft) {
  shown_ = draft;
  const Draft& shown = *drafts_[shown_];
  preview_->Play(EntryOf(shown));
  // They go at once, before Make adds the bar of this take to the same column.
  for (const char* part : {"Controls", "Timeline"}) {
    if (Node* old = left_->node().Child(part)) DestroyNow(*old);
  }
  const std::vector<float>& trim = shown.motion.settings.trim;
  const float length = shown.data->Length();
  // A trim is two times, start and end. With none yet the bar covers the whole length, and the
  // first handle let go writes both.
  QueltTrimBar::Make(left_->node(), length,
                     trim.size() == 2 ? QueltTrimBar::Part{trim[0], trim[1]} : QueltTrimBar::Part{0, length}, *preview_,
                     {this, [this](QueltTrimBar::Part part) {
                        // Goes by shown_, which is the take of this bar, since Show makes a new
                        // bar for each take it shows.
                        drafts_[shown_]->motion.settings.trim = {part.from, part.to};
                        preview_->Play(EntryOf(*drafts_[shown_]));
                      }});
}

// ---- into the library

Task<> MotionUpload::Send() {
  if (sending_) co_return;
  if (!AnyChosen()) co_return QueltToasts::ShowKey("anim.upload.none", ToastKind::Warning);
  sending_ = true;
  // Locks the button and starts its progress, now that sending_ is set.
  BuildHead();
  // What is sent is settled here; a switch turned later changes nothing in this round. The handles
  // still point to the drafts of the page, so what Store writes into them is there for another
  // attempt.
  std::vector<Own<Draft>> chosen = drafts_, stored;
  std::erase_if(chosen, [](const Own<Draft>& draft) { return !draft->chosen; });
  std::string problem, last;
  for (const Own<Draft>& draft : chosen) {
    problem = co_await Store(draft);
    // Ends at the first problem. Drafts stored before it leave the page, while this one and those
    // after it stay to be sent again.
    if (!problem.empty()) break;
    stored.push_back(draft);
    ShowProgress(static_cast<float>(stored.size()) / static_cast<float>(chosen.size()));
    last = draft->motion.name.Get();
  }
  // Not before: the page shows all of them until then, and somebody may play or trim one.
  std::erase_if(drafts_, [&](const Own<Draft>& draft) { return std::ranges::count(stored, draft) > 0; });
  sending_ = false;
  // The drafts left have moved up, so the old index could point past the end.
  shown_ = 0;
  if (!problem.empty()) {
    Log::Warning("[MotionUpload] Upload failed: " + problem);
    QueltToasts::ShowKey("anim.upload.failed", ToastKind::Error);
    // Before BuildSide, so that the preview and the bar already belong to the draft in the form.
    if (left_ && !drafts_.empty()) Show(0);
    BuildHead();
    BuildSide();
    co_return;
  }
  // Counts earlier attempts as well: two stored before a failure and one after it make three.
  if (made_.size() == 1)
    QueltToasts::ShowKeyWith("anim.upload.done", ToastKind::Success, {last});
  else
    QueltToasts::ShowKeyWith("anim.upload.doneMany", ToastKind::Success, {made_.size()});
  // A copy, so that the list handed on doesn't hang on a field of this page while Done runs.
  const std::vector<std::string> made = made_;
  Done(made);
}

// The file itself, a picture, the motion, and then the document that names them. Answers what went wrong.
Task<std::string> MotionUpload::Store(Own<Draft> draft) {
  // The draft came by value, so this coroutine holds a handle of its own through all its waits. An
  // empty answer means success.
  MotionDef& motion = draft->motion;
  // The number grows with each motion made, so the files of one upload get the names walk_0,
  // walk_1 and so on.
  const std::string base = BaseName(), number = std::to_string(made_.size());
  // Uploaded with the first draft alone; those after it, and another attempt, name the same
  // original.
  if (original_.empty()) {
    const std::string path = path_;
    std::string file =
        (co_await Workers::Run([path] { return Files::Read(path, QueltMotionImport::MaxBytes); })).value_or("");
    const QueltLibraryFiles::Stored stored =
        co_await QueltLibraryFiles::Store({.name = path.substr(path.rfind('/') + 1),
                                           .bytes = std::move(file),
                                           .type = "DATA",
                                           .mime = "application/octet-stream",
                                           .folder = Folder});
    if (!stored) co_return stored.why;
    original_ = TextOf(*stored, "fichier");
    originalId_ = IntOf(*stored, "id");
  }
  motion.source.original = original_;
  motion.source.originalId = originalId_;
  // Filled if an earlier attempt came this far, as is the motion below; neither is then uploaded
  // twice.
  if (motion.thumb.empty()) co_await StorePicture(draft);
  if (motion.source.motion.value_or("").empty()) {
    const std::string file = draft->data->Save();
    const QueltLibraryFiles::Stored stored =
        co_await QueltLibraryFiles::Store({.name = base + "_" + number + ".vmotion",
                                           .bytes = file,
                                           .type = "DATA",
                                           .mime = "application/octet-stream",
                                           .folder = Folder});
    if (!stored) co_return stored.why;
    motion.source.motion = TextOf(*stored, "fichier");
    motion.source.motionId = IntOf(*stored, "id");
    // Keeps the same bytes under the name that the library gave them, if there is a cache.
    if (CacheSystem* files = CacheSystem::Instance.Get()) files->Keep(*motion.source.motion, file);
  }
  // Last, so that the document names files that are already stored, and a failure before this
  // leaves no motion that lacks its data.
  const auto made = co_await QueltAnimations::Library().Create(motion);
  // A refusal without a reason needs a word of its own, as Send takes an empty answer for success.
  if (!made.document) co_return made.reply.reason.empty() ? "create" : made.reply.reason;
  made_.push_back(made.document->id);
  co_return "";
}

// Without one it goes on: the library makes its own then.
Task<> MotionUpload::StorePicture(Own<Draft> draft) {
  const Pixels picture = co_await MotionPictures::Take(EntryOf(*draft));
  // Leaves thumb empty, here as below, so that another attempt tries the picture again.
  if (picture.rgba.empty()) co_return;
  const std::vector<uint8_t> bytes = picture.EncodePng();
  const std::string png(bytes.begin(), bytes.end());
  const QueltLibraryFiles::Stored stored =
      co_await QueltLibraryFiles::StorePicture(BaseName() + "_" + std::to_string(made_.size()) + ".png", png, Folder);
  if (!stored) co_return;
  draft->motion.thumb = TextOf(*stored, "fichier");
  draft->motion.source.thumbId = IntOf(*stored, "id");
  // Kept under its library name, so that the picture is at hand right after the upload.
  CreatorPictures::Keep(draft->motion.thumb, png);
}

}  // namespace Quelt::Creator
