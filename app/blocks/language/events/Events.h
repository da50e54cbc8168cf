#pragma once

// The blocks of the language that need nothing of the space.
void RegisterRoomEvents();  // conditions, time, variables, people who come and go
void RegisterMessages();    // between scripts, and notices to people
void RegisterVariables();   // putting them all back
