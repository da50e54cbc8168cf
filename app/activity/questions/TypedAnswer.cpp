/*
 * Builds the field for a typed answer and ties it to the state of the question. Each change is
 * written to "typed" in that state, from which the send button takes its answer and a rebuilt view
 * its text. A locked question gets only the field, switched off, without button or listeners.
 */
#include "app/activity/questions/TypedAnswer.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

std::string TypedAnswer::Shown(const QuizPlayContext& context) {
  return context.reveal ? AsText(context.given).value_or("") : TextOf(*context.state, "typed");
}

TextField& TypedAnswer::Build(Node& parent, QuizPlayContext& context, Look look) {
  const std::string shown = Shown(context);
  TextField& field = CreatorUI::Field(parent, look.placeholderKey, shown, {}, -1, false, look.lines ? 150 : 58);
  field.limit = Longest;
  const float letters = UI::QueltPhoneSize::Letters(look.size);
  field.label()->SetSize(letters);
  if (auto* hint = dynamic_cast<::Label*>(field.placeholder())) hint->SetSize(letters);
  for (Graphic* text : {static_cast<Graphic*>(field.label()), field.placeholder()}) {
    // The placeholder may be null. Themed texts are told to keep the size just set.
    auto* themed = text ? text->node().Get<UI::QueltThemedText>() : nullptr;
    if (themed) themed->keepAuthoredSize = true;
  }
  if (look.lines) {
    CreatorUI::Multiline(field);
    // The text was first given to a field of one line, so it is set again now that several are
    // possible.
    field.SetQuietly(shown);  // with its lines
  }
  if (context.Locked()) {
    field.SetInteractable(false);
    return field;
  }
  auto typed = [&context] { return TextOf(*context.state, "typed"); };
  const Ref<QueltButton> send(QuestionTypes::Confirm(
      parent, context, [typed] { return Json(Text::Cut(Text::Trim(typed()), Longest)); },
      [typed, ready = look.ready] { return ready(typed()); }, "quiz.play.send"));
  // The state is written first, as the calls after it may read it. The ready function has to be
  // set, while changed may be empty. The context is held by reference and must outlive the field.
  auto change = [&context, send, ready = look.ready, changed = look.changed](const std::string& text) {
    (*context.state)["typed"] = text;
    QuestionTypes::Ready(send.Get(), ready(text));
    if (changed) changed(text);
    context.Changed();
  };
  field.changed.Listen({&context, change});
  if (!look.lines) {
    field.submitted.Listen({&context, [send](const std::string&) {
                              if (send) send->Press();
                            }});
  }
  if (DeviceManager::IsDesktop()) field.StartTyping();
  return field;
}

}  // namespace Quelt::Creator
