#include "platform/windows/CmdTarget.h"

#include <QCursor>
#include <QGuiApplication>

void CCmdTarget::BeginWaitCursor() { QGuiApplication::setOverrideCursor(Qt::WaitCursor); }

void CCmdTarget::EndWaitCursor() { QGuiApplication::restoreOverrideCursor(); }

CWaitCursor::CWaitCursor() { QGuiApplication::setOverrideCursor(Qt::WaitCursor); }

CWaitCursor::~CWaitCursor() { QGuiApplication::restoreOverrideCursor(); }
