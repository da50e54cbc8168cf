#include "app/making/inspector/QueltObjectParts.h"

#include "app/backend/session/TPSaver.h"
#include "app/blocks/pages/PageStore.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/EndRow.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltElementProps.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Registry = QueltObjectRoles;

namespace {

class PartTab final : public InspectorTab {
 public:
  explicit PartTab(PartDef part) : part_(std::move(part)) {}
  std::string_view Id() const override { return part_.id; }
  std::string_view TitleKey() const override { return part_.chipKey.empty() ? part_.titleKey : part_.chipKey; }
  bool Applies(const RuntimeMadeObject& object) const override {
    const ObjectRole* role = Registry::Find(part_.id);
    return role && Registry::Has(*role, object);
  }
  void Build(Node& page, RuntimeMadeObject& object) override {
    if (part_.build) part_.build(page, object);
    if (const ObjectRole* role = Registry::Find(part_.id)) QueltObjectParts::RemoveButton(page, *role, object);
  }
  void Tick(RuntimeMadeObject& object) override {
    if (part_.tick) part_.tick(object);
  }
  std::string Said(const RuntimeMadeObject& object) const override { return part_.said ? part_.said(object) : ""; }

 private:
  PartDef part_;
};

}  // namespace

void QueltObjectParts::Define(PartDef part) {
  if (part.id.empty()) return;
  ObjectRole role{.id = part.id,
                  .icon = part.icon,
                  .titleKey = part.titleKey,
                  .lineKey = part.lineKey,
                  .tabId = part.id,
                  .order = part.order,
                  .category = part.category,
                  .chipKey = part.chipKey,
                  .keywordsKey = part.keywordsKey,
                  .used = part.used,
                  .can = part.fits};
  role.has = [id = part.id, active = part.active](const RuntimeMadeObject& object) {
    return IsAdded(object, id) || (active && active(object));
  };
  role.make = [id = part.id, turnOn = part.turnOn](RuntimeMadeObject& object, const ObjectRole::Done& done) {
    if (turnOn) turnOn(object);
    List(object, id, true);
    done(true);
  };
  role.remove = [id = part.id, reset = part.reset](RuntimeMadeObject& object) {
    if (reset) reset(object);
    List(object, id, false);
  };
  Registry::Register(std::move(role));
  QueltInspectorTabs::Register(Make<PartTab>(std::move(part)));
}

// ---- what a thing has

std::vector<std::string> QueltObjectParts::Added(const RuntimeMadeObject& object) {
  struct Last {
    std::string properties;
    std::vector<std::string> parts;
  };
  static PerRun<Last> last;  // asked for several parts in a row
  std::string properties = object.CurrentProps();
  if (last->properties == properties) return last->parts;
  last->parts.clear();
  if (properties.find("\"parts\"") != std::string::npos) {
    const Json tree = QueltBlob::Parse(properties);
    for (const Json& part : PartOf(tree, Key)) {
      if (part.is_string()) last->parts.push_back(part.get<std::string>());
    }
  }
  last->properties = std::move(properties);
  return last->parts;
}

bool QueltObjectParts::IsAdded(const RuntimeMadeObject& object, std::string_view id) {
  const std::vector<std::string> added = Added(object);
  return std::ranges::find(added, id) != added.end();
}

void QueltObjectParts::List(RuntimeMadeObject& object, std::string_view id, bool on) {
  if (id.empty() || IsAdded(object, id) == on) return;
  std::vector<std::string> parts = Added(object);
  if (on)
    parts.emplace_back(id);
  else
    std::erase(parts, id);
  object.SetElementBlob(QueltBlob::WithBlock(object.CurrentProps(), Key, parts.empty() ? Json() : Json(parts)));
}

void QueltObjectParts::Props(RuntimeMadeObject& object, const std::function<void(QueltElementProps&)>& change) {
  QueltElementProps props = QueltElementProps::Read(object.CurrentProps());
  const std::string before = props.Write();
  change(props);
  if (std::string after = props.Write(); after != before) object.SetElementProps(after);
}

// ---- taking it away

std::vector<RuntimeMadeObject*> QueltObjectParts::ChangedBy(const Node& page, RuntimeMadeObject& object,
                                                            std::string_view role) {
  std::vector<RuntimeMadeObject*> all{&object};
  const ObjectRole* known = Registry::Find(role);
  if (!known || !page.Child("Many") || !QueltEditPresenter::IsSelected(object.node())) return all;
  for (const auto& one : QueltEditPresenter::Instance->Session().Selections()) {
    auto* target = dynamic_cast<QueltEditTarget*>(one.Get());
    if (target && target->IsAlive() && &target->element() != &object && Registry::Has(*known, target->element()))
      all.push_back(&target->element());
  }
  return all;
}

void QueltObjectParts::RemoveButton(Node& page, const ObjectRole& role, RuntimeMadeObject& object) {
  Factory::Divider(page);
  QueltButton& button = EndRow(page, "parts.remove.named", "delete",
                               {&object,
                                [&page, &object, id = role.id] {
                                  const std::vector<RuntimeMadeObject*> all = ChangedBy(page, object, id);
                                  Remove(id, {all.begin(), all.end()}, true).Forget();
                                }},
                               "parts.remove.tip");
  UI::LocalizedText::Say(button.label.Get(), "parts.remove.named", {Registry::ChipOf(role, object)});
}

Task<> QueltObjectParts::Remove(std::string roleId, std::vector<Ref<RuntimeMadeObject>> objects, bool fromOwnPage) {
  const auto forgetGone = [&] { std::erase_if(objects, [](const auto& one) { return !one; }); };
  forgetGone();
  if (objects.empty() || !Registry::Find(roleId)) co_return;
  const std::string name = Registry::ChipOf(*Registry::Find(roleId), *objects[0]);
  std::vector<std::string> ids;
  for (const Ref<RuntimeMadeObject>& one : objects) ids.push_back(one->objectApiID);
  const int uses = co_await CountFlowUses(std::move(ids));
  forgetGone();
  if (objects.empty()) co_return;
  if (uses > 0) {
    const std::string title = QueltLoc::Get("parts.remove.title", {name});
    const std::string message = QueltLoc::Get(uses == 1 ? "parts.remove.flow.one" : "parts.remove.flow", {uses, name});
    const std::string confirm = QueltLoc::Get("parts.remove.confirm"), keep = QueltLoc::Get("parts.remove.keep");
    const UI::Answer answer = co_await UI::QueltPopup::Ask(
        {.title = title, .message = message, .confirm = confirm, .cancel = keep, .destructive = true});
    if (answer != UI::Answer::Yes) co_return;
  }
  const ObjectRole* role = Registry::Find(roleId);
  forgetGone();
  if (objects.empty() || !role) co_return;
  for (const Ref<RuntimeMadeObject>& one : objects) Registry::RemoveNow(*role, *one);
  UI::QueltToasts::ShowKeyWith("parts.removed", UI::ToastKind::Info, {name});
  QueltInspectorTabs::Rebuild("roles");
  if (fromOwnPage) QueltInspectorTabs::OpenSoon("roles");
}

// If the scripts can't be read, this returns 0: a slow line must not keep anybody from working.
Task<int> QueltObjectParts::CountFlowUses(std::vector<std::string> objectIds) {
  const int scene = TPSaver::Instance ? TPSaver::Instance->sceneID : 0;
  std::erase(objectIds, "");
  if (objectIds.empty() || scene < 1) co_return 0;
  auto pages = co_await IPageStore::Current().List(std::to_string(scene));
  if (!pages) co_return 0;
  int uses = 0;
  for (const PageMetadata& page : *pages) {
    const Json tree = page.Document ? Record::ToTree(*page.Document) : Json();
    for (const std::string& id : objectIds) uses += Count(tree, id);
  }
  co_return uses;
}

int QueltObjectParts::Count(const Json& value, std::string_view id, int depth) {
  constexpr int Deepest = 64;
  if (depth > Deepest) return 0;
  if (value.is_string()) {  // some keep documents as texts
    const auto& text = value.get_ref<const std::string&>();
    const bool document = text.size() > 1 && (text[0] == '[' || text[0] == '{') && text.find(id) != std::string::npos;
    return document ? Count(ReadJson(text).OrDefault(), id, depth + 1) : 0;
  }
  int uses = 0;
  if (value.is_object() && (value.contains("guid") || value.contains("type"))) {
    const Json& arguments = PartOf(value, "arguments");
    uses = arguments.is_object() && std::ranges::any_of(arguments, [&](const Json& argument) {
             return (argument.is_string() || argument.is_number_integer()) && AsText(argument) == id;
           });
  }
  if (value.is_structured()) {
    for (const Json& part : value) uses += Count(part, id, depth + 1);
  }
  return uses;
}

}  // namespace Quelt::Creator
