; English comes first: it serves whoever has none of the others.
!insertmacro Language English
!insertmacro Language French
!insertmacro Language German
!insertmacro Language Spanish
!insertmacro Language Italian
!insertmacro Language Portuguese
!insertmacro Language Dutch
