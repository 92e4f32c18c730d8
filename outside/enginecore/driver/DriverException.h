/*
 * Sorts driver failures into types, so that a catch clause can pick out one kind or take them all
 * through the common base, which hands the message on to R_Exception. The base has a protected
 * constructor, so only a derived kind can be thrown.
 */
#pragma once

#include "bedrock/Exception.h"

class P_DriverException : public R_Exception {
protected:
    // The text is an argument and not the format, so a percent sign in it stays as it is.
    explicit P_DriverException(const char* text) { setError("%s", text); }
};

// The device refused a call.
class P_DriverException_DirectDrawError : public P_DriverException {
public:
    explicit P_DriverException_DirectDrawError(const char* text) : P_DriverException(text) {}
};

// What was asked for cannot be drawn by this device.
class P_DriverException_Failed : public P_DriverException {
public:
    explicit P_DriverException_Failed(const char* text) : P_DriverException(text) {}
};

class P_DriverException_OutOfMemory : public P_DriverException {
public:
    explicit P_DriverException_OutOfMemory(const char* text) : P_DriverException(text) {}
};

class P_DriverException_OutOfVideoMemory : public P_DriverException {
public:
    explicit P_DriverException_OutOfVideoMemory(const char* text) : P_DriverException(text) {}
};

class P_DriverException_TooManyBonesPerVertex : public P_DriverException {
public:
    explicit P_DriverException_TooManyBonesPerVertex(const char* text) : P_DriverException(text) {}
};
