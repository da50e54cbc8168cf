#pragma once

namespace Quelt::Creator {

void RegisterDocScripts();  // blocks, their lists, and the task "read a document"

}  // namespace Quelt::Creator
