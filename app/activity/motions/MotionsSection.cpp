#include "app/activity/motions/MotionsSection.h"

#include "app/activity/motions/MotionForm.h"
#include "app/activity/motions/MotionPictures.h"
#include "app/activity/motions/QueltTrimBar.h"
#include "app/activity/motions/files/MotionUpload.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltPopup;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr const char *BuiltIn = "platform", *Yours = "yours";  // sorts beside those of what motions are

QueltAnimations::Store& Library() { return QueltAnimations::Library(); }

QueltAnimations::Entry EntryOf(const std::string& id) {
  return QueltAnimations::Get(id.starts_with("anim:") ? id : "lib:" + id);
}

std::string Seconds(float seconds) { return QueltLoc::Get("motions.seconds", {Numbers::Format(seconds, "0.#")}); }

Task<> ShowPicture(QueltAnimations::Entry entry, Ref<Image> into) {
  const Own<Sprite> picture = co_await MotionPictures::Of(entry);
  if (!picture || !into) co_return;
  into->SetSprite(picture).SetKeepsAspect(true);
  into->SetColor({1, 1, 1, 1});
}

}  // namespace

MotionsSection::~MotionsSection() = default;

void MotionsSection::Boot() {
  auto section = ::Make<MotionsSection>();
  QueltLibrary::Register(section);
  Library().MineChanged.Listen(section.Get(), &MotionsSection::OnMine);
}

int MotionsSection::Count() const {
  return Library().MineRead() ? static_cast<int>(QueltAnimations::BuiltIn().size() + Library().Mine().size()) : -1;
}

void MotionsSection::StartUpload() {
  SaveNow().Forget();
  open_.clear();
  editing_.reset();
  if (!upload_) upload_ = ::Make<MotionUpload>();
  upload_->Done.Listen(this, &MotionsSection::OnUploaded);
  QueltLibrary::Refresh();
}

void MotionsSection::OnUploaded(const std::vector<std::string>& made) {
  upload_ = nullptr;
  if (made.size() == 1) return Open(made.front());
  if (!made.empty() && browser_) browser_->Reveal(made.front());
  QueltLibrary::Refresh();
}

void MotionsSection::Build(Node& page) {
  Library().LoadMine().Forget();
  if (upload_) return upload_->Build(page);
  const bool known = !open_.empty() && (editing_ || EntryOf(open_));
  known ? Details(page) : List(page);
}

// ---- the list

void MotionsSection::OnMine() {
  if (editing_ && !dirty_) {
    // Another device may have changed what is open here.
    if (const auto latest = Library().FindMine(editing_->id); latest && latest->version > editing_->version) {
      const bool same = Record::Write(*latest) == Record::Write(*editing_);
      editing_ = *latest;
      if (!same && QueltLibrary::IsOpenOn(Id())) QueltLibrary::Refresh();
    }
  }
  if (upload_ || !open_.empty() || !QueltLibrary::IsOpenOn(Id())) return;
  if (!browser_ || !browser_->Renew()) QueltLibrary::Refresh();
}

std::vector<LibraryBrowser::Item> MotionsSection::Items() const {
  std::vector<LibraryBrowser::Item> items;
  for (const MotionDef& motion : Library().Mine()) {
    if (const auto entry = QueltAnimations::Read(motion)) items.push_back({motion.id, entry->Name(), entry->category});
  }
  for (const QueltAnimations::Entry& entry : QueltAnimations::BuiltIn())
    items.push_back({"anim:" + entry->id, entry->Name(), entry->category, false, true});
  return items;
}

void MotionsSection::List(Node& page) {
  if (!browser_) {
    std::vector<std::string> sorts{BuiltIn, Yours};
    sorts.insert(sorts.end(), QueltAnimations::Categories.begin(), QueltAnimations::Categories.end());
    browser_ = ::Make<LibraryBrowser>(LibraryBrowser::Setup{
        .kind = MotionDef::Kind,
        .titleKey = "motions.title",
        .newKey = "anim.library.upload",
        .newTipKey = "anim.library.upload.tip",
        .newIcon = "cloud_upload",
        .make = {this, &MotionsSection::StartUpload},
        .scoped = false,
        .emptyIcon = "directions_run",
        .emptyTitleKey = "motions.title",
        .emptyHintKey = "motions.empty",
        .loadingKey = "motions.loading",
        .items = [this] { return Items(); },
        .read = [] { return true; },
        .subs = std::move(sorts),
        .subKey = "motions.category.",
        .isSub =
            [](const LibraryBrowser::Item& item, std::string_view sort) {
              return sort == BuiltIn ? !item.canDelete : sort == Yours ? item.canDelete : item.sub == sort;
            },
        .card = [this](Node& place, const std::string& id) -> Box& { return Card(place, id); },
        .cell = {236, 196},
        .open = {this, &MotionsSection::Open},
        .duplicate = {this, [this](const std::string& id) { Copy(id).Forget(); }},
        .erase = [this](std::string id) { return Erase(std::move(id)); }});
  }
  browser_->Build(page);
}

Box& MotionsSection::Card(Node& place, const std::string& id) const {
  const QueltAnimations::Entry entry = EntryOf(id);
  Box& card = CreatorUI::Card(place, "Motion", ColorRole::SurfaceRaised, 16, 12, 6);
  Box& well = CreatorUI::Card(card, "Cover", ColorRole::SurfaceSunken, 10, 0, 0);
  Factory::Size(well, -1, 110, 1);
  if (!entry) return card;
  Image& picture = Factory::Rect(well, "Picture").node().Add<Image>();
  picture.SetColor({1, 1, 1, 0});
  picture.pointerTarget = false;
  CreatorUI::Loose(picture.node());
  Factory::Stretch(picture.box(), 4);
  ShowPicture(entry, picture).Forget();
  ::Label& name = CreatorUI::Words(card, entry->Name(), TextRole::BodyStrong);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, -1, 22, 1);
  const std::string length = entry->loop ? QueltLoc::Get("motions.goesOn") : Seconds(entry->PlayLength());
  CreatorUI::Words(card,
                   MotionForm::CategoryName(entry->category) + " · " + length +
                       (entry->IsMine() ? " · " + QueltLoc::Get("motions.yours") : ""),
                   TextRole::Caption, ColorRole::TextMuted)
      .SetWrap(false)
      .SetOverflow(Overflow::Ellipsis);
  return card;
}

MotionDef MotionsSection::CopyOf(const QueltAnimations::Entry& entry) {
  MotionDef copy;
  for (const auto& language : QueltLoc::Available) {
    const std::string key = "motions.name." + entry->id;
    const std::string name =
        entry->name.IsEmpty() ? QueltLoc::GetIn(language.code, key) : entry->name.Get(language.code);
    copy.name.Set(language.code, QueltLoc::GetIn(language.code, "motions.copyName", {name}));
  }
  copy.category = entry->category;
  copy.source = {.kind = MotionSource::Platform, .anim = entry->id};
  copy.settings = {.speed = 1, .loop = entry->loop, .mirror = false, .inPlace = entry->inPlace};
  return copy;
}

// It is the person's own at once.
Task<> MotionsSection::Copy(std::string id) {
  MotionDef copy;
  if (const auto mine = Library().FindMine(id)) {
    copy = *mine;
    copy.id.clear();
    copy.version = 0;
    for (const auto& [language, name] : LocText(copy.name).ByLanguage)
      copy.name.Set(language, QueltLoc::GetIn(language, "motions.copyName", {name}));
  } else if (const QueltAnimations::Entry entry = EntryOf(id)) {
    copy = CopyOf(entry);
  } else {
    co_return;
  }
  const auto made = co_await Library().Create(std::move(copy));
  if (!made.document) co_return QueltToasts::ShowKey("motions.saveFailed", ToastKind::Error);
  if (browser_) browser_->Reveal(made.document->id);
  if (QueltLibrary::IsOpenOn(Id())) Open(made.document->id);
}

Task<bool> MotionsSection::Erase(std::string id) {
  const QueltCreatorApi::Reply reply = co_await Library().Delete(id);
  if (!reply.ok)
    QueltToasts::ShowKey(reply.status == 409 ? "motions.delete.used" : "motions.delete.failed", ToastKind::Error);
  co_return reply.ok;
}

Task<> MotionsSection::DeleteOpen() {
  const std::string id = open_, name = editing_ ? editing_->name.Get() : "";
  const std::string title = QueltLoc::Get("motions.delete.title"), line = QueltLoc::Get("motions.delete.line", {name}),
                    yes = QueltLoc::Get("common.delete"), no = QueltLoc::Get("common.cancel");
  if (co_await QueltPopup::Ask({.title = title, .message = line, .confirm = yes, .cancel = no, .destructive = true}) !=
      UI::Answer::Yes)
    co_return;
  if (!co_await Erase(id) || open_ != id) co_return;
  dirty_ = false;
  Back();
}

// ---- one of them

void MotionsSection::Open(const std::string& id) {
  SaveNow().Forget();
  upload_ = nullptr;
  open_ = id;
  editing_.reset();
  if (const auto mine = Library().FindMine(id)) editing_ = *mine;
  QueltLibrary::Refresh();
}

void MotionsSection::Back() {
  SaveNow().Forget();
  open_.clear();
  editing_.reset();
  QueltLibrary::Refresh();
}

void MotionsSection::Fact(Node& parent, std::string_view key, const std::string& value) {
  CreatorUI::Words(CreatorUI::LabelledRow(parent, key, 130), value, TextRole::BodySmall);
}

void MotionsSection::Details(Node& page) {
  const QueltAnimations::Entry entry = editing_ ? QueltAnimations::Read(*editing_) : EntryOf(open_);
  if (!entry) return;
  Box& head = CreatorUI::Row(page, "Head", 10, 44);
  CreatorUI::Button(head, "motions.title", ButtonVariant::Ghost, "arrow_back", {this, &MotionsSection::Back},
                    ControlSize::Small)
      .node()
      .name = "Back";
  CreatorUI::Spring(head);
  if (editing_) {
    CreatorUI::IconButton(head, "Duplicate", "content_copy", "motions.duplicate.tip",
                          {this, [this] { Copy(open_).Forget(); }}, ControlSize::Small);
    CreatorUI::IconButton(head, "Delete", "delete", "motions.delete.tip", {this, [this] { DeleteOpen().Forget(); }},
                          ControlSize::Small);
  } else {
    CreatorUI::Button(head, "motions.adjust", ButtonVariant::Primary, "tune", {this, [this] { Copy(open_).Forget(); }},
                      ControlSize::Small, "motions.adjust.tip");
  }
  QueltLibrary::CloseGap(head);

  Box& row = CreatorUI::Row(page, "Motion", 18, 600, Align::UpperLeft);
  Box& left = CreatorUI::Column(row, "Left", 10);
  Factory::Size(left, 520, 600);
  Box& stage = CreatorUI::Card(left, "Stage", ColorRole::SurfaceSunken, 14, 0, 0);
  Factory::Size(stage, -1, editing_ ? 490.0f : 600.0f, 1);
  preview_ = QueltMotionPreview::Make(stage, 1040, editing_ ? 1068 : 1200);
  preview_->Play(entry);
  ::Label& turn = CreatorUI::Label(stage, "motions.turn", TextRole::Caption, ColorRole::TextMuted);
  turn.pointerTarget = false;
  CreatorUI::Loose(turn.node());
  turn.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 10}).SetSize({300, 18});
  turn.SetAlign(AlignX::Center, AlignY::Middle);
  if (editing_) {
    QueltTrimBar::Make(left, entry->length, {entry->trimStart, entry->End()}, *preview_,
                       {this, [this](QueltTrimBar::Part part) {
                          editing_->settings.trim = {part.from, part.to};
                          Changed(true);
                        }});
  }
  Box& right = CreatorUI::Column(row, "Right", 10);
  Factory::Size(right, -1, 600, 1);
  if (editing_) {
    MotionForm::Add(right, [this] { return editing_ ? &*editing_ : nullptr; }, {this, &MotionsSection::Changed}, entry);
  } else {
    CreatorUI::Overline(right, "motions.category.platform");
    CreatorUI::Words(right, entry->Name(), TextRole::Heading);
    Fact(right, "motions.fact.category", MotionForm::CategoryName(entry->category));
  }
  Fact(right, "motions.fact.length",
       entry->loop ? QueltLoc::Get("motions.fact.loops", {Seconds(entry->Segment())}) : Seconds(entry->PlayLength()));
  if (entry->seated) CreatorUI::Hint(right, "motions.hint.seated");
  if (entry->inPlace && !editing_) CreatorUI::Hint(right, "motions.hint.inPlace");
  if (!editing_) return;
  if (editing_->source.kind == MotionSource::Platform)
    Fact(right, "motions.fact.from", QueltAnimations::NameOf(editing_->source.anim.value_or("")));
  if (editing_->source.kind == MotionSource::Upload) {
    const std::string family = "anim.upload.family." + editing_->source.skeleton.value_or("plain");
    Fact(right, "motions.fact.from",
         Text::Upper(editing_->source.format.value_or("fbx")) +
             (QueltLoc::Exists(family) ? " · " + QueltLoc::Get(family) : ""));
  }
  CreatorUI::Overline(right, "motions.usedIn");
  Box& uses = CreatorUI::Column(right, "UsedIn", 4);
  CreatorUI::Hint(uses, "motions.usedIn.loading");
  Uses(uses.node(), open_).Forget();
}

Task<> MotionsSection::Uses(Ref<Node> list, std::string id) {
  const Json uses = co_await Library().Usage(std::move(id));
  if (!list) co_return;
  CreatorUI::Clear(*list);
  if (!uses.is_array() || uses.empty()) co_return (void) CreatorUI::Hint(*list, "motions.usedIn.none");
  for (const Json& use : uses) {
    if (!use.is_object()) continue;
    const auto title = use.find("title");
    std::string words;
    if (title != use.end() && title->is_object())
      words = Record::Read<LocText>(*title).OrDefault().Get();
    else if (title != use.end())
      words = AsText(*title).value_or("");
    CreatorUI::Words(*list, words.empty() ? TextOf(use, "id") : words, TextRole::BodySmall);
  }
}

// ---- keeping it

void MotionsSection::Changed(bool settled) {
  dirty_ = true;
  ++changes_;
  if (preview_ && settled) preview_->Play(QueltAnimations::Read(*editing_));
  SaveSoon().Forget();
}

Task<> MotionsSection::SaveSoon() {
  const int changes = changes_;
  co_await ::Seconds(SaveAfter);
  if (changes == changes_) co_await SaveNow();
}

Task<> MotionsSection::SaveNow() {
  if (!editing_ || !std::exchange(dirty_, false)) co_return;
  const auto saved = co_await Library().Save(*editing_);
  if (!saved.reply.ok) QueltToasts::ShowKey("motions.saveFailed", ToastKind::Error);
  if (editing_ && saved.document && editing_->id == saved.document->id) editing_->version = saved.document->version;
}

}  // namespace Quelt::Creator
