; Marwen.exe runs Marwen without a black window, and shows why it stopped where that was a failure.
!include LogicLib.nsh

Name "Marwen"
Caption "Marwen"
OutFile "${OUT}"
Icon "marwen.ico"
SilentInstall silent
RequestExecutionLevel user
XPStyle on
ManifestDPIAware true
VIProductVersion 1.0.0.0
VIAddVersionKey FileDescription "Marwen"
VIAddVersionKey ProductName "Marwen"
VIAddVersionKey FileVersion "${VERSION}"
VIAddVersionKey LegalCopyright ""

!macro Language NAME
  LoadLanguageFile "${NSISDIR}/Contrib/Language files/${NAME}.nlf"
!macroend
!include languages.nsh
!include texts.nsh

Section
  ; Nobody can remove a folder in which a program runs.
  SetOutPath "$TEMP"
  ReadEnvStr $0 MARWEN_UPDATE_BASE_URL
  ; An empty address would keep Marwen from its own.
  ${If} $0 == ""
  ${AndIf} "${UPDATES}" != ""
    System::Call 'kernel32::SetEnvironmentVariable(t "MARWEN_UPDATE_BASE_URL", t "${UPDATES}")'
  ${EndIf}
  nsExec::ExecToStack '"$EXEDIR\node.exe" "$EXEDIR\tools\start.mjs"'
  Pop $0
  Pop $1
  ${If} $0 != 0
    ; Node writes UTF-8, which was read by the code page of this Windows.
    System::Call '*(&m${NSIS_MAX_STRLEN} r1) p.r2'
    System::Call 'kernel32::MultiByteToWideChar(i 65001, i 0, p r2, i -1, w .r1, i ${NSIS_MAX_STRLEN})'
    System::Free $2
    MessageBox MB_OK|MB_ICONSTOP "$(STOPPED)$\r$\n$\r$\n$1"
  ${EndIf}
SectionEnd
