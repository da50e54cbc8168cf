/*
 * Shows the library's section on motions, where those of the store stand beside built-in ones. The
 * id decides the path: with the prefix "anim:" a motion is shown from shown_ and can't be edited,
 * while others open through OpenAny. Build prefers a running upload, then the motion in shown_,
 * then the list, so Open and StartUpload set these two before they refresh the library. A built-in
 * motion becomes adjustable by being copied into the store.
 */
#include "app/activity/motions/MotionsSection.h"

#include "app/activity/motions/MotionForm.h"
#include "app/activity/motions/MotionPictures.h"
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/activity/motions/files/MotionUpload.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/WayBack.h"
#include "app/making/documents/PictureCard.h"
#include "app/making/library/QueltLibraryFiles.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr const char *BuiltIn = "platform", *Yours = "yours";  // sorts beside those of what motions are

constexpr std::string_view Shipped = "anim:";  // begins the ids of those that come with the program

// "anim:wave" is looked up as it stands, while "m7" from the store becomes "lib:m7".
QueltAnimations::Entry EntryOf(const std::string& id) {
  return QueltAnimations::Get(id.starts_with(Shipped) ? id : "lib:" + id);
}

Task<> ShowPicture(QueltAnimations::Entry entry, Ref<Image> into) {
  const Own<Sprite> picture = co_await MotionPictures::Of(entry);
  // The picture can take several frames, and the card may be gone by then. Without a picture the
  // card stays as it was built.
  if (!picture || !into) co_return;
  into->SetSprite(picture).SetColor({1, 1, 1, 1});
}

}  // namespace

MotionsSection::MotionsSection() : StudioSection("motions") {}
MotionsSection::~MotionsSection() = default;

int MotionsSection::Count() const {
  const int mine = StudioSection::Count();
  // A negative count is passed on unchanged. Adding to it would make it look real: -1 and 40
  // built-in motions would give 39.
  return mine < 0 ? mine : mine + static_cast<int>(QueltAnimations::BuiltIn().size());
}

// A file that somebody else has opened here is none of the next one's business.
void MotionsSection::Opened() {
  if (uploader_ != LibrarySort::Who()) upload_ = nullptr;
  StudioSection::Opened();
}

void MotionsSection::Build(Node& page) {
  if (upload_) return upload_->Build(page);
  // An id that gives no entry leads to the list instead of an empty page.
  if (const auto entry = shown_.empty() ? nullptr : EntryOf(shown_)) return ShowBuiltIn(page, entry);
  StudioSection::Build(page);
}

void MotionsSection::Open(const std::string& id) {
  // Both are cleared first, since Build would put a leftover upload or built-in motion before what
  // is opened now.
  upload_ = nullptr;
  shown_.clear();
  if (id.starts_with(Shipped))
    shown_ = id;
  else
    OpenAny(id);
  QueltLibrary::Refresh();
}

void MotionsSection::Back() {
  shown_.clear();
  QueltLibrary::Refresh();
}

void MotionsSection::StartUpload() {
  shown_.clear();
  // An upload under way is taken up again, not started over. uploader_ lets Opened drop it when
  // somebody else comes.
  if (!upload_) upload_ = ::Make<MotionUpload>();
  uploader_ = LibrarySort::Who();
  upload_->Done.Listen(this, &MotionsSection::OnUploaded);
  QueltLibrary::Refresh();
}

void MotionsSection::OnUploaded(const std::vector<std::string>& made) {
  upload_ = nullptr;
  // Whoever has left meanwhile is not fetched back.
  if (made.size() == 1 && QueltLibrary::IsOpenOn(Id())) return Open(made.front());
  if (!made.empty()) Reveal(made.front());
  QueltLibrary::Refresh();
}

// ---- the list

std::vector<LibraryBrowser::Item> MotionsSection::Items() const {
  // Motions of the store that can't be read are left out. Built-in ones get their prefix here,
  // which the filter, opening and duplicating test later.
  std::vector<LibraryBrowser::Item> items;
  for (const MotionDef& motion : store().Here()) {
    if (const auto entry = QueltAnimations::Read(motion))
      items.push_back({motion.id, entry->Name(), entry->category, QueltAnimations::IsMine(*entry)});
  }
  for (const QueltAnimations::Entry& entry : QueltAnimations::BuiltIn())
    items.push_back({std::string(Shipped) + entry->id, entry->Name(), entry->category, false, true});
  return items;
}

// Motions that come with the program are there at once.
void MotionsSection::Complete(LibraryBrowser::Setup& setup) {
  setup.newKey = "anim.library.upload";
  setup.newTipKey = "anim.library.upload.tip";
  setup.newIcon = "cloud_upload";
  setup.scoped = false;
  setup.items = [this] { return Items(); };
  setup.read = [] { return true; };
  setup.subs = {BuiltIn, Yours};
  setup.subs.insert(setup.subs.end(), QueltAnimations::Categories.begin(), QueltAnimations::Categories.end());
  setup.subKey = "motions.category.";
  // The two special sorts ask where a motion comes from, the others for its category, so one
  // motion can be found under "yours" and under its category too.
  setup.isSub = [](const LibraryBrowser::Item& item, std::string_view sort) {
    return sort == BuiltIn ? item.id.starts_with(Shipped) : sort == Yours ? item.canDelete : item.sub == sort;
  };
  setup.card = [this](Node& place, const std::string& id) -> Box& { return CardOf(place, EntryOf(id)); };
  setup.cell = {236, 196};
  setup.open = {this, [this](const std::string& id) { Open(id); }};
  // The handler already in the setup is captured before this one replaces it, and goes on serving
  // ids of the store. Built-in motions are copied from their entry instead.
  setup.duplicate = {this, [this, own = setup.duplicate](const std::string& id) {
                       if (!id.starts_with(Shipped)) return own(id);
                       Create(CopyOf(EntryOf(id))).Forget();
                     }};
}

Box& MotionsSection::Card(Node& place, const MotionDef& motion) const {
  return CardOf(place, QueltAnimations::Read(motion));
}

Box& MotionsSection::CardOf(Node& place, const QueltAnimations::Entry& entry) const {
  if (!entry) return PictureCard::Build(place, "Motion", "", "").card;
  const std::string length = entry->loop ? QueltLoc::Get("motions.goesOn") : MotionStudio::Seconds(entry->PlayLength());
  const std::string whose = QueltAnimations::IsMine(*entry) ? " · " + QueltLoc::Get("motions.yours") : "";
  const PictureCard made = PictureCard::Build(place, "Motion", entry->Name(),
                                              MotionForm::CategoryName(entry->category) + " · " + length + whose);
  Image& picture = made.AddImage();
  picture.box().Fill(4, 0, 4, 4);
  ShowPicture(entry, picture).Forget();
  return made.card;
}

MotionDef MotionsSection::CopyOf(const QueltAnimations::Entry& entry) {
  MotionDef copy;
  for (const auto& language : QueltLoc::Available) {
    const std::string key = "motions.name." + entry->id;
    // An entry with a name of its own is asked for it in each language; one without is looked up
    // by id, for example under "motions.name.wave".
    const std::string name =
        entry->name.IsEmpty() ? QueltLoc::GetIn(language.code, key) : entry->name.Get(language.code);
    copy.name.Set(language.code, QueltLoc::GetIn(language.code, "motions.copyName", {name}));
  }
  copy.category = entry->category;
  // The copy names the built-in motion by its id and holds no recording itself.
  copy.source = {.kind = MotionSource::Platform, .anim = entry->id};
  copy.settings = {.speed = 1, .loop = entry->loop, .mirror = false, .inPlace = entry->inPlace};
  return copy;
}

Task<MotionsSection::Made> MotionsSection::Copy(MotionDef motion) {
  motion.id.clear();
  motion.version = 0;
  // The loop runs over a temporary copy of the names, because Set changes motion.name meanwhile.
  for (const auto& [language, name] : LocText(motion.name).ByLanguage)
    motion.name.Set(language, QueltLoc::GetIn(language, "motions.copyName", {name}));
  return store().Create(std::move(motion));
}

// An upload's files go with it, unless another motion has them too: a copy, or one from the same file.
Task<bool> MotionsSection::Erase(std::string id) {
  const auto files = [](const MotionSource& source) {
    return std::array{source.motionId.value_or(0), source.thumbId.value_or(0), source.originalId.value_or(0)};
  };
  // Fetched before erasing, as its source is needed afterwards to know the files. If erasing
  // fails, they are left alone.
  const QueltAnimations::Store::Typed motion = store().FindMine(id);
  if (!co_await StudioSection::Erase(id)) co_return false;
  for (const int file : motion ? files(motion->source) : files({})) {
    const auto has = [&](const MotionDef& other) {
      return other.id != id && std::ranges::count(files(other.source), file);
    };
    // If the erased motion had files 5, 6 and 7 and a copy still has 5 and 7, just 6 is forgotten.
    if (std::ranges::none_of(store().Mine(), has)) QueltLibraryFiles::Forget(file);
  }
  co_return true;
}

// ---- one that comes with the program

// One copy, however often it is pressed meanwhile.
Task<> MotionsSection::Adjust(QueltAnimations::Entry entry, Ref<QueltButton> button) {
  // Cleared before the wait, so that the next Build no longer goes to the built-in motion.
  shown_.clear();
  button->SetInteractable(false);
  co_await Create(CopyOf(entry));
  // The page may have been rebuilt during the wait, and the button gone with it.
  if (button) button->SetInteractable(true);
}

// Nothing here writes to the entry: the button is the way to adjust it, and works on a copy. The
// length is worded as in the studio, by segment for loops and by play length otherwise.
void MotionsSection::ShowBuiltIn(Node& page, const QueltAnimations::Entry& entry) {
  Box& head = CreatorUI::Row(page, "Head", 10, 44);
  WayBack::Add(head, TitleKey(), {this, &MotionsSection::Back});
  CreatorUI::Spring(head);
  QueltButton& adjust = CreatorUI::Button(head, "motions.adjust", ButtonVariant::Primary, "tune", {},
                                          ControlSize::Small, "motions.adjust.tip");
  adjust.clicked.Listen(Action<>(this, [this, entry, &adjust] { Adjust(entry, adjust).Forget(); }));
  QueltLibrary::CloseGap(head);

  Box& row = CreatorUI::Row(page, "Motion", 18, 600, Align::UpperLeft);
  Box& stage = CreatorUI::Card(row, "Stage", ColorRole::SurfaceSunken, 14, 0, 0);
  LitStage::Paint(*stage.node().Get<Image>(), 14);
  Factory::Size(stage, 520, 600);
  MotionStudio::AddPerson(stage, {520, 600}).Play(entry);
  Box& right = CreatorUI::Column(row, "Right", 10);
  Factory::Size(right, -1, 600, 1);
  CreatorUI::Overline(right, "motions.category.platform");
  CreatorUI::Words(right, entry->Name(), TextRole::Heading);
  MotionStudio::Fact(right, "motions.fact.category", MotionForm::CategoryName(entry->category));
  MotionStudio::Fact(right, "motions.fact.length",
                     entry->loop ? QueltLoc::Get("motions.fact.loops", {MotionStudio::Seconds(entry->Segment())})
                                 : MotionStudio::Seconds(entry->PlayLength()));
  if (entry->seated) CreatorUI::Hint(right, "motions.hint.seated");
  if (entry->inPlace) CreatorUI::Hint(right, "motions.hint.inPlace");
}

}  // namespace Quelt::Creator
