#pragma once

class PSE_Base;

// What a view of one particle or emitter is to its document. Undo reads the whole effect anew: the document
// then hands the object's successor over, or closes the window.
class PSE_ObjectWindow {
public:
    virtual PSE_Base* getObject() const = 0;
    virtual void setObject(PSE_Base& object) = 0;
    // Before the document looks at its contents: ends what the mouse has begun.
    virtual void finish() {}

protected:
    ~PSE_ObjectWindow() = default;
};

// A page whose fields may hold what the effect does not yet.
class PSE_Page {
public:
    // False when a field refuses; the user has been told, and the effect is as it was.
    virtual bool takeOver() = 0;
    // Whether that would change the effect, or a field refuse. Nobody is told.
    virtual bool holdsInput() = 0;

protected:
    ~PSE_Page() = default;
};
