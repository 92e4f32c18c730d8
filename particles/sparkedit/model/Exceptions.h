/*
 * Gives failed exports and failed bitmap imports a type each; the "%s" keeps percent signs in the
 * text literal.
 */
#pragma once

#include "bedrock/Exception.h"

class PSE_ParticleExportException : public R_Exception {
public:
    explicit PSE_ParticleExportException(const char* text) { setError("%s", text); }
};

class PSE_ImportBitmapException : public R_Exception {
public:
    explicit PSE_ImportBitmapException(const char* text) { setError("%s", text); }
};
