/*
 * Provides fixed sample datapoints through two small factories that fill in the shared fields. The
 * lists are functions, so the timestamps are relative to the moment of the call.
 */
import type { BacnetObject, ModbusRegister } from '@/integrations/datapoints/datapoints'

/* Datapoints of a heating boiler (Modbus registers) and of the ventilation (BACnet objects). */

const register = (
  register_address: number,
  register_name: string,
  data_format: string,
  currentValue: unknown,
  is_read_only = true,
): ModbusRegister => ({
  modbus_register_id: `register-${register_address}`,
  register_name,
  slave_address: 1,
  register_address,
  data_format,
  is_read_only,
  currentValue,
  last_updated: new Date(Date.now() - register_address * 1000).toISOString(),
})

/**
 * The addresses must be unique, because the ids are made from them. They also set the age of a
 * reading: register 900 was updated 15 minutes ago.
 */
export const boilerRegisters = (): ModbusRegister[] => [
  register(100, 'Flow Temperature', 'float32', 54.5),
  register(102, 'Return Temperature', 'float32', 41.25),
  register(110, 'Burner', 'bool', true),
  register(200, 'Wanted Flow Temperature', 'int16', 55, false),
  register(900, 'Operating Hours', 'uint32', 24_332),
]

/**
 * The id contains only the instance, not the type, so instances must be unique across all object
 * types in the list.
 */
const bacnetObject = (
  object_instance: number,
  object_name: string,
  object_type: string,
  currentValue: unknown,
  is_read_only = true,
): BacnetObject => ({
  bacnet_object_id: `object-${object_instance}`,
  object_name,
  device_instance: 4100,
  object_instance,
  object_type,
  is_read_only,
  currentValue,
  last_updated: new Date(Date.now() - object_instance * 90_000).toISOString(),
})

export const ventilationObjects = (): BacnetObject[] => [
  bacnetObject(1, 'Supply Air Temperature', 'analog-input', 20.4),
  bacnetObject(2, 'Exhaust Air Temperature', 'analog-input', 21.9),
  bacnetObject(7, 'Fan Level', 'multi-state-value', 2, false),
  bacnetObject(9, 'Filter Alarm', 'binary-input', false),
]
