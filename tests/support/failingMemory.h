#pragma once

// How many allocations of this thread succeed before one fails. When the number is negative, none fails. Each
// failure sets the number to -1.
// A program that uses this has its own operator new, from failingMemory.cpp.
extern thread_local long allocationsUntilFailure;
