#pragma once

// The desktop shows that a program is starting until it sees a window of it. For a start that shows none,
// since a running program has taken over.
void endStartupNotice();
