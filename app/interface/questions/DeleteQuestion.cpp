/*
 * Asks a destructive question through the popup and turns the answer into a bool.
 */
#include "app/interface/questions/DeleteQuestion.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"

Task<bool> Quelt::UI::MeansToDelete(std::string title, std::string message) {
  // Kept in locals, because the question holds only views of its words.
  const std::string confirm = QueltLoc::Get("common.delete"), cancel = QueltLoc::Get("common.cancel");
  co_return co_await QueltPopup::Ask(
      {.title = title, .message = message, .confirm = confirm, .cancel = cancel, .destructive = true}) == Answer::Yes;
}
