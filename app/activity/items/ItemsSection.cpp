#include "app/activity/items/ItemsSection.h"

#include "app/activity/items/ItemFrame.h"
#include "app/activity/items/ItemMaking.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/room/RoomTool.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {
constexpr int DialogOrder = CreatorUI::ModalOrder + 5;
}

void ItemsSection::Boot() {
  auto section = Make<ItemsSection>();
  QueltLibrary::Register(section);
  QueltItems::Library().MineChanged.Listen(section.Get(), [section = section.Get()] {
    if (!QueltLibrary::IsOpenOn(ItemDef::Kind)) return;
    if (!section->browser_ || !section->browser_->Renew()) QueltLibrary::Refresh();
  });
  QueltLibrary::AddTool(*section, RoomTool::Group::Content, 2);
}

int ItemsSection::Count() const {
  return QueltItems::MineRead() ? static_cast<int>(std::ranges::distance(QueltItems::Mine())) : -1;
}

void ItemsSection::Edit(const std::string& id) {
  if (const auto def = QueltItems::FindMine(id)) ItemStudio::Open(*def);
}

void ItemsSection::Build(Node& page) {
  QueltItems::LoadMine().Forget();
  if (!browser_) {
    browser_ = Make<LibraryBrowser>(
        LibraryBrowser::Setup{.kind = ItemDef::Kind,
                              .titleKey = "items.library.title",
                              .newKey = "items.new",
                              .newTipKey = "items.new.tip",
                              .make = {this, &ItemsSection::AskNew},
                              .emptyIcon = "inventory_2",
                              .emptyTitleKey = "items.empty.title",
                              .emptyHintKey = "items.empty.hint",
                              .loadingKey = "items.library.loading",
                              .items =
                                  [] {
                                    std::vector<LibraryBrowser::Item> items;
                                    for (const ItemDef& def : QueltItems::Mine())
                                      items.push_back({def.id, def.Name(), def.tags.empty() ? "" : def.tags.front()});
                                    return items;
                                  },
                              .read = &QueltItems::MineRead,
                              .failing = [] { return QueltItems::Library().MineFailing(); },
                              .card = [this](Node& place, const std::string& id) -> Box& { return Card(place, id); },
                              .cell = {236, 214},
                              .open = {this, [](const std::string& id) { Edit(id); }},
                              .duplicate = {this,
                                            [](const std::string& id) {
                                              if (const auto def = QueltItems::FindMine(id)) Duplicate(*def).Forget();
                                            }},
                              .erase = &ItemsSection::Erase});
  }
  browser_->Build(page);
}

Box& ItemsSection::Card(Node& place, const std::string& id) const {
  const auto def = QueltItems::FindMine(id);
  Box& card = CreatorUI::Card(place, "Item_" + id, ColorRole::SurfaceRaised, 16, 0, 0);
  Image& picture = Factory::Panel(card, "Picture", ColorRole::SurfaceSunken, 16);
  picture.pointerTarget = false;
  Factory::Size(picture, -1, 140, 1);
  Box& art = Factory::Rect(picture, "Art");
  art.Fill(20, 12, 20, 12);
  ItemFrame::Fill(art, def, 64);
  Box& words = CreatorUI::Column(card, "Words", 2, {14, 14, 10, 10});
  CreatorUI::Words(words, def ? def->Name() : "", TextRole::BodyStrong).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  std::string line = def && !def->tags.empty() ? def->tags.front() + " · " : "";
  line += QueltLoc::Get(def && def->carry.touch   ? "items.carry.touch.short"
                        : def && !def->carry.hand ? "items.carry.bag.short"
                                                  : "items.carry.hand.short");
  CreatorUI::Words(words, line, TextRole::Caption, ColorRole::TextMuted).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  return card;
}

Task<bool> ItemsSection::Erase(std::string id) {
  const QueltCreatorApi::Reply reply = co_await QueltItems::Library().Delete(id);
  if (!reply.ok)
    QueltToasts::ShowKey(reply.status == 409 ? "items.delete.inUse" : "items.delete.failed", ToastKind::Error);
  co_return reply.ok;
}

Task<> ItemsSection::Duplicate(ItemDef def) {
  const auto made = co_await QueltItems::Duplicate(std::move(def));
  QueltToasts::ShowKey(made.document ? "items.duplicated" : "items.createFailed",
                       made.document ? ToastKind::Success : ToastKind::Error);
}

// ---- a new one

void ItemsSection::AskNew() {
  if (!QueltCreatorNet::Online())
    return UI::QueltPopup::Notify(QueltLoc::Get("items.new.title"), QueltLoc::Get("items.new.inRoom"));
  const std::vector<RuntimeMadeObject*> models = ItemMaking::Models();
  RuntimeMadeObject* selected = QueltInspectorTabs::Selected();
  model_ = std::ranges::count(models, selected) ? selected : models.empty() ? nullptr : models.front();

  dialog_ = CreatorUI::MakeModal("QueltNewItem", "items.new.title", 760, 0, true, DialogOrder);
  const Action<> close(this, [this] { dialog_ = nullptr; });
  dialog_->Closing.Listen(close);
  CreatorUI::Label(*dialog_->body, "items.name", TextRole::BodySmall, ColorRole::TextSecondary);
  TextField& field =
      CreatorUI::Field(*dialog_->body, "items.name.placeholder", QueltLoc::Get("items.new.defaultName"), {});
  CreatorUI::Label(*dialog_->body, "items.new.looksLike", TextRole::BodySmall, ColorRole::TextSecondary);
  if (models.empty()) {
    CreatorUI::Hint(*dialog_->body, "items.new.noModels");
  } else {
    const CreatorUI::List list = CreatorUI::Scroll(*dialog_->body, "Models");
    Factory::Size(list.view, -1, std::min(52 * static_cast<float>(models.size()) + 8, 300.f), 1);
    for (RuntimeMadeObject* model : models) {
      Box& card = CreatorUI::Card(list.content, "Model", ColorRole::SurfaceSunken, 10, 0, 0);
      if (model_ == model) CreatorUI::Edge(card, CreatorUI::C(ColorRole::Accent));
      QueltButton& row = CreatorUI::Button(card, "", ButtonVariant::Ghost, "view_in_ar",
                                           {this, [this, model = Ref(model), list = &list.content, card = &card] {
                                              model_ = model;
                                              for (Node* other : list->node().children()) CreatorUI::PlainEdge(*other);
                                              CreatorUI::Edge(*card, CreatorUI::C(ColorRole::Accent));
                                            }});
      Factory::Size(row, -1, 44, 1);
      row.label->SetText(model->myName);
    }
  }
  CreatorUI::Spring(*dialog_->footer);
  CreatorUI::Button(*dialog_->footer, "common.cancel", ButtonVariant::Ghost, "", close);
  QueltButton& create = CreatorUI::Button(*dialog_->footer, "items.new.create", ButtonVariant::Primary, "check", {});
  create.clicked.Listen(this, [this, &field, &create] {
    const std::string name = Text::Trim(field.text());
    if (name.empty()) return QueltToasts::ShowKey("items.name.needed", ToastKind::Warning);
    if (!model_) return QueltToasts::ShowKey("items.new.pickModel", ToastKind::Warning);
    create.SetInteractable(false);
    Create(name, model_).Forget();
  });
  dialog_->Show(true);
}

Task<> ItemsSection::Create(std::string name, Ref<RuntimeMadeObject> from) {
  const Own<CreatorModal> dialog = dialog_;
  const QueltItems::Typed def = co_await ItemMaking::MakeType(std::move(name), std::move(from));
  if (dialog_ != dialog) co_return;
  if (def) {
    dialog_ = nullptr;
    ItemStudio::Open(*def);
  } else if (Node* create = dialog_->footer->node().Child("items.new.create")) {
    create->Get<QueltButton>()->SetInteractable(true);
  }
}

}  // namespace Quelt::Creator
