#pragma once
class Start;

// Downloads, what is kept of them on this device, and the cover while they run.
void StartContent(Start& start);
